/*
 * Draws the checkbox once it becomes visible and passes changes of its tab index on to the box. On
 * pages with the responsive algorithm it then keeps the height in step with the label.
 */
import { register_tab_index_listener } from '@/core/core_elements/core_elements_utilities/element_utils';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { draw_checkbox } from '@/web/elements/inputs/checkbox';
import type { LegacyElementModification } from './element_modifications';
import { fit_with_others } from './shared/fitting';
import { count_font_loads } from './shared/font_loads';

/** A box with its label on an older page, as high as the lines of the label. */
export const checkbox: LegacyElementModification = {
  initialize(instance) {
    instance.wait_for_visible_lite(() => {
      const { box, label } = draw_checkbox(instance);
      register_tab_index_listener(instance, (index) => box.attr('tabindex', index));
      const { element } = instance;
      if (!(instance.run_mode() || instance.responsive_mode())) return;
      if (!element.root()?.use_responsive_algorithm()) return;
      instance.autorun(() => {
        // Read only so that the run repeats when width or label changes, as both can alter the
        // line breaks.
        evaluate_property(instance, 'width');
        evaluate_property(instance, 'label');
        count_font_loads();
        fit_with_others({
          write() {},
          measure: () => label.height(),
          // Never lower than drawn: at a drawn height of 20, a label of 36 gives 36 and one of 12
          // gives 20.
          fit: (height = 0) => instance.set_height(Math.max(element.get_height(), height)),
        });
      });
    });
  },
};
