import type { WebHalf } from '@/lang/contracts/element_definition';
import { on_property_change } from '@/lang/evaluation/element_eval';
import { patch_user_agent_styles } from '@/web/css_helpers';
import { wait_for_use } from '@/web/instance/showing';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';

/** A button, where no component draws it: it shows its label alone. */
export const button_hooks: WebHalf = {
  get_html: () => '<button type="button"></button>',
  initialize(instance) {
    const canvas = instance.drawn_node;
    if (!canvas) return;
    patch_user_agent_styles(canvas);
    if (instance.edit_mode()) colour_icon(instance);
    wait_for_use(instance, () =>
      on_property_change(instance, ['text', 'background_style'], ({ text, background_style }) => {
        canvas.text(text ?? '');
        canvas.css('user-select', background_style === 'none' ? 'none' : '');
      }),
    );
  },
};

/** An icon that has no colour yet gets that of the label. */
function colour_icon({ element }: WebElementInstance): void {
  const has_icon = ['label_icon', 'icon'].includes(element.get_static_property('button_type'));
  if (!has_icon || element.get_static_property('icon_color')) return;
  element.set_property('icon_color', element.get_static_property('font_color'));
}
