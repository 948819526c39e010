/*
 * Draws the texts of legacy pages. `initialize` tries the size-only step at once and keeps
 * `white-space` following `keeps_lines` through an autorun, but leaves the dynamic properties and
 * the ellipsis to `wait_for_visible_lite`.
 */
import { pre_cache } from '@/lang/evaluation/element_eval';
import { or_throw } from '@/lib';
import { keeps_lines } from '@/web/elements/text';
import type { LegacyElementModification } from './element_modifications';
import {
  apply_dotdotdot,
  set_text_height_to_invisibility_state,
  text_should_stretch_vertically,
} from './shared/text';

/** Of a runtime version before this one a hidden text keeps its height. */
const GIVES_UP_ROOM = 4;

/** A text of an older page. It is as high as what it says, or ends with an ellipsis. */
export const text: LegacyElementModification = {
  attempt_size_only_draw(instance) {
    const is_shown = instance.run_mode() || instance.responsive_mode();
    if (!is_shown || or_throw().kestro_version() < GIVES_UP_ROOM) return true;
    if (instance.is_visible(true) || !text_should_stretch_vertically(instance)) return true;
    set_text_height_to_invisibility_state(instance);
    // False is given only here, after the hidden text's height was set; every other case, a
    // version below 4 included, gives true and leaves the height alone.
    return false;
  },

  initialize(instance) {
    instance.element.E.attempt_size_only_draw?.(instance);
    instance.autorun(() =>
      instance.drawn_node?.css('white-space', keeps_lines() ? 'pre-wrap' : ''),
    );
    instance.wait_for_visible_lite(() => {
      pre_cache(instance, [
        'text',
        'font_size',
        'padding_vertical',
        'line_height',
        'rotation_angle',
      ]);
      or_throw().rv().apply_dynamic_properties_text(instance);
      const is_designed = instance.edit_mode() || instance.thumbnail_mode();
      // At run time a text that may stretch grows instead of being cut, so it gets no ellipsis; in
      // edit and thumbnail mode even a stretching one does.
      if (is_designed || !text_should_stretch_vertically(instance)) {
        apply_dotdotdot(instance, instance.edit_mode() ? 'letter' : 'words');
      }
      if (instance.responsive_mode()) instance.drawn_node?.css('pointer-events', 'none');
    });
  },

  additional_data: {
    notify_width(instance, width) {
      instance.state('notify_width', width);
    },
  },
};
