import type { StyleRecord } from '@/core/core_elements/components/css_text';

/** What is seen of a picture, in parts of the element's box. */
export interface Crop {
  width_factor: number;
  height_factor: number;
  left_offset: number;
  top_offset: number;
}

const percent = (part: number) => `${Math.floor(part * 100)}%`;

/** Of a picture that is larger than its box. Its top margin follows the height of the box. */
export const crop_css = ({ width_factor, height_factor, left_offset }: Crop): StyleRecord => ({
  width: percent(width_factor),
  height: percent(height_factor),
  'margin-left': percent(left_offset),
});

const object_fit = new Map([
  ['rescale', 'contain'],
  ['adjust_height', 'contain'],
  ['stretch', 'fill'],
  ['zoom', 'cover'],
]);

/** How a picture fills its box, by the choice of `stretch_or_rescale`. */
export const fit_of = (choice: string | null | undefined): string | undefined =>
  object_fit.get(choice ?? 'rescale');
