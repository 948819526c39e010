/*
 * Hands the drawing of a map to the shared web code, at the full width and height of its element,
 * and passes width notices to the keeper of proportions.
 */
import { draw_map } from '@/web/elements/google_map';
import { keep_proportions } from '@/web/pictures';
import type { LegacyElementModification } from './element_modifications';

/** A map of an older page. */
export const google_map: LegacyElementModification = {
  initialize: (instance) =>
    draw_map(instance, {
      position: '',
      inset: '',
      width: '100%',
      height: '100%',
    }),
  additional_data: { notify_width: keep_proportions },
};
