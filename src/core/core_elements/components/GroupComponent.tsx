/** @jsxImportSource solid-js */
import type { JSX } from 'solid-js';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import {
  ChildWrapper,
  type ContainerProperties,
  containerProperties,
  containerStyling,
} from './container_wrappers';
import { createElement, type ElementProps } from './createElement';
import { defaultEventHandlers } from './event_handlers';
import { ComponentStyle } from './properties';
import { placedStyling } from './styling';

function GroupComponent(props: ElementProps & ContainerProperties): JSX.Element {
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

const overflow = new ComponentStyle((instance) => {
  if (instance.state('collapsing')) return { overflow: 'hidden' };
  if (!evaluate_property(instance, 'overflow_scroll')) return { overflow: 'visible' };
  return { overflow: instance.run_mode() ? 'hidden auto' : 'hidden' };
});

export default createElement(
  GroupComponent,
  (element) => ({ shouldAddWrapper: element.should_add_extra_wrapper() }),
  (element, { shouldAddWrapper }) => ({
    properties: containerProperties(shouldAddWrapper),
    styles: [overflow, ...containerStyling(shouldAddWrapper), ...placedStyling(element)],
  }),
);
