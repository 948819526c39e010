/*
 * Waits until the icon can be seen, then loads the icon font and swaps the node's classes as the
 * icon property changes. The look and the font size are set up after that.
 */
import { on_property_change } from '@/lang/evaluation/element_eval';
import { patch_user_agent_styles } from '@/web/css_helpers';
import { load_icon_font } from '@/web/elements/glyphs';
import { follow_look } from '@/web/elements/icon';
import type { LegacyElementModification } from './element_modifications';
import { note_width } from './note_width';
import { calculate_font_size_for_fontawesome } from './shared/icons';

/** An icon of an older page: its node has the classes of the icon font. */
export const icon: LegacyElementModification = {
  initialize(instance) {
    const canvas = instance.drawn_node;
    if (!canvas) return;
    instance.wait_for_visible_lite(() => {
      patch_user_agent_styles(canvas);
      load_icon_font();
      let shown = '';
      on_property_change(instance, 'icon', (icon) => {
        // The classes added last must go before the new ones come, or the node would carry two
        // icons at once.
        canvas.removeClass(shown);
        shown = icon ?? '';
        canvas.addClass(`${shown} inner-element`);
      });
      follow_look(instance, canvas);
      calculate_font_size_for_fontawesome(instance);
    });
  },
  additional_data: note_width,
};
