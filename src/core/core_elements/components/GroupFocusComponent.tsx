/** @jsxImportSource solid-js */
import { type JSX, onMount } from 'solid-js';
import { focus_style, follow_reference, reference_position } from '@/web/elements/group_focus';
import { ContainerBox } from './ContainerBox';
import {
  type ContainerProperties,
  containerProperties,
  containerStyling,
} from './container_wrappers';
import { createElement, type ElementProps } from './createElement';
import { ComponentStyle } from './properties';
import { basicStyling } from './styling';

/** A panel that opens below another element. */
function GroupFocusComponent(props: ElementProps & ContainerProperties): JSX.Element {
  const { instance } = props;
  // Waits for the mount: the panel is first hidden, and only then starts to follow its reference
  // element.
  onMount(() => {
    // A thumbnail leaves the panel open, since nobody could open it there.
    if (!instance.thumbnail_mode()) instance.do_hide();
    follow_reference(instance);
  });
  return <ContainerBox {...props} />;
}

/**
 * Kept apart from the place below: this style does not wait for the panel to be visible, while the
 * position carries no such option.
 */
const box = new ComponentStyle(focus_style, { outerPositioning: true, noWaitVisible: true });
/**
 * Marked as always dynamic, because the position depends on another element and not just on the
 * panel's own properties.
 */
const place = new ComponentStyle(reference_position, {
  outerPositioning: true,
  alwaysDynamic: true,
});

export default createElement(
  GroupFocusComponent,
  (element) => ({ shouldAddWrapper: element.should_add_extra_wrapper() }),
  (element, { shouldAddWrapper }) => ({
    properties: containerProperties(shouldAddWrapper),
    styles: [box, place, ...containerStyling(shouldAddWrapper), ...basicStyling(element)],
  }),
);
