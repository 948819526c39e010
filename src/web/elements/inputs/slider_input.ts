/*
 * Draws a slider once its element is visible, with a track a few pixels short of the element and
 * sizes that depend on its orientation.
 */
import type { WebHalf } from '@/lang/contracts/element_definition';
import { draw_slider } from './slider';

export const slider_input: WebHalf = {
  get_html: () => '<div></div>',
  initialize(instance) {
    instance.wait_for_visible_lite(() =>
      draw_slider(instance, (is_vertical) =>
        is_vertical
          ? { width: 'calc(100% - 6px)', height: 'calc(100% - 2px)', beyond: '11px' }
          : { width: 'calc(100% - 7px)', height: '100%', beyond: '16px' },
      ),
    );
  },
};
