/** @jsxImportSource solid-js */
import type { JSX } from 'solid-js';
import { ChildWrapper, type ContainerProperties } from './container_wrappers';
import type { ElementProps } from './createElement';
import { defaultEventHandlers } from './event_handlers';

/** The node of an element that holds others, and can be pressed. */
export function ContainerBox(props: ElementProps & ContainerProperties): JSX.Element {
  const ref = (node: HTMLElement) => {
    props.ref(node);
    defaultEventHandlers(node, () => props.instance);
  };
  return (
    <div
      id={props.id}
      ref={ref}
      style={props.style}
      classList={{ ...props.classList, [props.containerClass ?? '']: true }}
    >
      <ChildWrapper {...props} />
    </div>
  );
}
