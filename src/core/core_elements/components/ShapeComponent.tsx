/** @jsxImportSource solid-js */
import { type JSX, Show } from 'solid-js';
import { ASPECT_RATIO, aspect_ratio_box } from './aspect_ratio';
import { createElement, type ElementProps } from './createElement';
import { defaultEventHandlers } from './event_handlers';
import { ComponentProperty } from './properties';
import { placedStyling } from './styling';

function ShapeComponent(props: ElementProps & { useAspectRatio: boolean }): JSX.Element {
  // Replaces the plain ref because two parties need the node: props.ref gets it first, then the
  // default event handlers. They receive the instance through a function, which reads
  // props.instance at the time it is called.
  const ref = (node: HTMLElement) => {
    props.ref(node);
    defaultEventHandlers(node, () => props.instance);
  };
  return (
    <div id={props.id} ref={ref} style={props.style} classList={props.classList}>
      <Show when={props.useAspectRatio}>
        <div class="aspect-ratio" style={props.childStyles[ASPECT_RATIO]} />
      </Show>
    </div>
  );
}

/**
 * useAspectRatio decides whether the inner div exists at all, with false as its fallback, so a
 * shape without a fixed ratio is a single div sized by its placed styles.
 */
export default createElement(ShapeComponent, undefined, (element) => ({
  properties: {
    useAspectRatio: new ComponentProperty((instance) => instance.element.has_fixed_aspect_ratio(), {
      fallback: false,
    }),
  },
  styles: [aspect_ratio_box, ...placedStyling(element)],
}));
