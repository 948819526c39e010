/*
 * Draws a container with its children by one combined look, and presents it as a button where its
 * element awaits taps.
 */
import { only_shows } from '@/core/core_elements/shared/pressable';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { opacity_style, padding_style, shadow_style } from '@/native/style_hooks';
import { container_style, in_container } from '../containerHandling';
import { drawn_by_looks } from '../drawn_by_looks';
import { awaited_of } from '../element_notes';
import { background_style } from '../styles/backgrounds';
import { border_style } from '../styles/borders';
import { draw_view, element_look } from '../styles/element_look';
import { placement_style } from '../styles/layoutHooks';

const look = element_look(
  container_style,
  padding_style,
  background_style,
  border_style,
  placement_style,
  opacity_style,
  shadow_style,
);

export const GroupElement = drawn_by_looks([look], (instance, [found], within, key) => {
  const { element } = instance;
  const children = in_container(instance, within);
  // Without awaited taps this is falsy, and spreading it adds no props. With them the group gets
  // the button role, but counts as one accessible thing only if only_shows holds for its element;
  // otherwise the controls inside would be out of reach of a screen reader.
  const role = awaited_of(element).taps && as_button(element);
  return draw_view(instance, found, { children, ...role }, key);
});

/** On a phone a view that is read out as one thing hides what it holds. */
const as_button = (element: GenericElement) =>
  ({ role: 'button', accessible: only_shows(element) }) as const;
