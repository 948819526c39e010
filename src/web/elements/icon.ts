/*
 * Draws an icon into a button, but not before it is first seen. From then on one autorun keeps the
 * glyph and the tab order current, while colour and spinning are followed apart from it, so that a
 * change of either does not build the glyph again.
 */
import type { WebHalf } from '@/lang/contracts/element_definition';
import { evaluate_property, on_property_change } from '@/lang/evaluation/element_eval';
import { patch_user_agent_styles } from '@/web/css_helpers';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { get_icon_svg, load_icon_font } from './glyphs';

/** An icon, where no component draws it: a glyph of the icon font. */
export const icon_hooks: WebHalf = {
  get_html: () => '<button type="button"></button>',
  initialize(instance) {
    const canvas = instance.drawn_node;
    if (!canvas) return;
    instance.wait_for_visible_lite(() => {
      patch_user_agent_styles(canvas);
      canvas.css('display', 'flex');
      load_icon_font();
      instance.autorun(() => {
        const icon = evaluate_property(instance, 'icon') ?? '';
        const is_disabled = evaluate_property(instance, 'button_disabled') === true;
        // Emptied first, or each run would add another glyph beside the last.
        canvas.empty().append(get_icon_svg('fa', icon));
        // Null takes the attribute away again, and a button is in the tab order by itself.
        canvas.attr('tabindex', is_disabled ? -1 : null);
      });
      follow_look(instance, canvas);
    });
  },
};

/** Also of icons on older pages. */
export function follow_look(instance: WebElementInstance, canvas: JQuery): void {
  on_property_change(instance, 'icon_color', (color) => canvas.css('color', color ?? ''));
  on_property_change(instance, 'spin_icon', (spins) => canvas.toggleClass('fa-spin', !!spins));
}
