/*
 * Draws a slider once its element is visible and keeps the tab index on its handles. The sizes are
 * handed over as a function, and the handles come back through a callback, which the tab index
 * listener relies on.
 */
import $ from 'jquery';
import { register_tab_index_listener } from '@/core/core_elements/core_elements_utilities/element_utils';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { draw_slider } from '@/web/elements/inputs/slider';
import type { LegacyElementModification } from './element_modifications';

/** A slider on an older page, whose size is counted in pixels. */
export const slider_input: LegacyElementModification = {
  initialize(instance) {
    const read_sizes = (is_vertical: boolean) => {
      const width = evaluate_property(instance, 'width');
      const height = evaluate_property(instance, 'height');
      // A horizontal slider of 200 by 40 gets 177px by 24px, a vertical one of 40 by 200 gets 18px
      // by 180px.
      return is_vertical
        ? { width: `${width - 22}px`, height: `${height - 20}px`, beyond: '11px' }
        : { width: `${width - 23}px`, height: `${height - 16}px`, beyond: '15px' };
    };
    // Empty until the slider is drawn; numbering does nothing before that.
    let handles: HTMLElement[] = [];
    const number = (index: number) => $(handles).attr('tabindex', index);
    instance.wait_for_visible_lite(() => {
      draw_slider(instance, read_sizes, (drawn) => {
        handles = drawn;
        // An index set before these handles existed has to be given to them now.
        const index = instance.state('tab_index');
        if (index != null) number(index);
      });
      register_tab_index_listener(instance, number);
    });
  },
};
