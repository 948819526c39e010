import { register_tab_index_listener } from '@/core/core_elements/core_elements_utilities/element_utils';
import { or_throw } from '@/lib';
import {
  type Autosize,
  fill_multi_line,
  load_autosize,
  SINGLE_ROW_VERSION,
} from '@/web/elements/inputs/multi_line';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import type { LegacyElementModification } from './element_modifications';
import { count_font_loads } from './shared/font_loads';

/** A field of several lines on an older page. Where it grows with its text, the page makes room. */
export const multiline_input: LegacyElementModification = {
  initialize(instance) {
    instance.wait_for_visible_lite(() => fill(instance));
  },
};

function fill(instance: WebElementInstance): void {
  const canvas = instance.drawn_node as JQuery;
  const field = canvas[0] as HTMLTextAreaElement;
  const grows = instance.run_mode() && !!instance.get_static_property('stretch_to_fit');
  let widget: Autosize | undefined;
  // A field that is hidden has no height to tell.
  const measure = () => instance.wait_for_visible(() => widget?.update(field));
  register_tab_index_listener(instance, (index) => canvas.attr('tabindex', index));
  fill_multi_line(instance, { is_on: () => !!widget, measure });
  if (!grows) return;

  canvas.css('min-height', `${instance.element.get_height()}px`);
  if (or_throw().kestro_version() >= SINGLE_ROW_VERSION) field.rows = 1;
  void load_autosize().then((loaded) => {
    if (instance.is_destroyed()) return;
    widget = loaded;
    // The widget measures as soon as it begins.
    field.addEventListener('autosize:resized', () =>
      instance.set_height(Number.parseInt(canvas.css('height'), 10)),
    );
    widget(field);
    instance.autorun(() => {
      count_font_loads();
      measure();
    });
    instance.on_destroy(() => loaded.destroy(field));
  });
}
