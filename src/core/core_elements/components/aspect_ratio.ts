/*
 * Turns an element's aspect ratio settings into padding that holds a box open, as a plain function
 * and as a style for the box below it.
 */
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { StyleRecord } from './css_text';
import { ComponentStyle } from './properties';

export const ASPECT_RATIO = ' .aspect-ratio';

/** Of a box inside an element, whose height follows the width of both. */
export function proportions(element: GenericElement): StyleRecord {
  if (!element.has_fixed_aspect_ratio()) return {};
  const [height, width] = [
    element.get_static_property('aspect_ratio_height'),
    element.get_static_property('aspect_ratio_width'),
  ];
  // Percentages in padding are taken from the width of the containing block, even at the top:
  // height 9 and width 16 give 56.25%.
  return { height: '0px', 'padding-top': `${(height / width) * 100}%` };
}

export const aspect_ratio_box = new ComponentStyle(({ element }) => proportions(element), {
  selector: ASPECT_RATIO,
});
