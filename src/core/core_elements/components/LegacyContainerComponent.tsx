/** @jsxImportSource solid-js */
import type { JSX } from 'solid-js';
import { onAfterMount } from './autorun_hooks';
import {
  ChildWrapper,
  type ContainerProperties,
  containerProperties,
  containerStyling,
} from './container_wrappers';
import { createElement, type ElementProps } from './createElement';
import { placedStyling } from './styling';

/** A box with the element's children in it. */
function LegacyContainerComponent(props: ElementProps & ContainerProperties): JSX.Element {
  const { instance } = props;
  const { E } = instance.element;
  // The hook is registered only for types that define legacy_container_mount. It runs after
  // mounting, when the box and its children exist.
  if (E.legacy_container_mount) onAfterMount(() => E.legacy_container_mount?.(instance));
  return (
    <div
      id={props.id}
      ref={props.ref}
      style={props.style}
      classList={{ ...props.classList, [props.containerClass ?? '']: true }}
    >
      <ChildWrapper {...props} />
    </div>
  );
}

/**
 * Whether a wrapper is added is decided once per element. The component, its properties and its
 * styles have to get the same answer, or the container styles would be meant for a box that isn't
 * there.
 */
export default createElement(
  LegacyContainerComponent,
  (element) => ({ shouldAddWrapper: element.should_add_extra_wrapper() }),
  (element, { shouldAddWrapper }) => ({
    properties: containerProperties(shouldAddWrapper),
    styles: [...containerStyling(shouldAddWrapper), ...placedStyling(element)],
  }),
);
