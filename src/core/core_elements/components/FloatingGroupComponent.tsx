/** @jsxImportSource solid-js */
import { type JSX, onMount } from 'solid-js';
import {
  cover_edge,
  floating_style,
  follow_parallax,
  inner_safe_area,
  stand_first,
} from '@/web/elements/floating_group';
import { ContainerBox } from './ContainerBox';
import {
  type ContainerProperties,
  containerProperties,
  containerStyling,
} from './container_wrappers';
import { createElement, type ElementProps } from './createElement';
import { acceptPosition, manual_position } from './manual_position';
import { ComponentStyle } from './properties';
import { basicStyling } from './styling';

/** A container that keeps its place while the page scrolls. */
function FloatingGroupComponent(props: ElementProps & ContainerProperties): JSX.Element {
  // Taken out of props once; the component stays bound to this instance for as long as it lives.
  const { instance } = props;
  // Runs during setup, before the node is made, whereas the three calls below wait until the group
  // has been mounted.
  acceptPosition(instance);
  onMount(() => {
    stand_first(instance);
    cover_edge(instance);
    follow_parallax(instance);
  });
  // The class is added to a copy of the list, and because it follows the spread it overrides the
  // classList in props.
  return <ContainerBox {...props} classList={{ ...props.classList, 'floating-group': true }} />;
}

const place = new ComponentStyle(floating_style, { outerPositioning: true, noWaitVisible: true });

/**
 * Takes the group out of the layout while it is not visible. It deals with the hidden state
 * itself, so it must not wait for the group to become visible.
 */
const room = new ComponentStyle((instance) => (instance.is_visible() ? {} : { display: 'none' }), {
  alwaysDynamic: true,
  noWaitVisible: true,
  notInStylesheet: true,
  outerPositioning: true,
});

const padding = new ComponentStyle(inner_safe_area);

/**
 * The styles for the group's place come first, and the padding for the safe area comes after the
 * basic styling, at the end of the list.
 */
export default createElement(
  FloatingGroupComponent,
  (element) => ({ shouldAddWrapper: element.should_add_extra_wrapper() }),
  (element, { shouldAddWrapper }) => ({
    properties: containerProperties(shouldAddWrapper),
    styles: [
      place,
      manual_position,
      room,
      ...containerStyling(shouldAddWrapper),
      ...basicStyling(element),
      padding,
    ],
  }),
);
