/*
 * Draws a text into its own node. get_html picks the tag, and initialize sets the white space at
 * once but leaves the rest until the element is used. From then on two autoruns work side by side:
 * one writes the text through apply_text, the other puts the ellipsis on or takes it off as
 * could_clip changes.
 */
import { add_internal_navigation_handlers } from '@/client/internal_navigation';
import { PADDING_VERSION } from '@/constants/elements';
import { appquery } from '@/lang/appquery';
import type { WebHalf } from '@/lang/contracts/element_definition';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { evaluate_property, pre_cache } from '@/lang/evaluation/element_eval';
import { do_add_an_invisible_div_on_the_top } from '@/web/element_types/invisible_layer';
import { apply_dotdotdot, remove_dotdotdot } from '@/web/ellipsis';
import { is_measured_unseen, wait_for_use } from '@/web/instance/showing';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { apply_text, could_clip, keeps_lines } from './text';

/** Headings and the like, where the app wants its texts told apart. */
export function tag_of(element: GenericElement): string {
  // A tag_type of "h1" gives "h1" while the setting is on; with the setting off, or with "normal"
  // or no type, the result is "div".
  const type = element.get_styleable_static_property('tag_type');
  const is_told = !!appquery.get_public_setting('expose_text_tags');
  return type && type !== 'normal' && is_told ? type : 'div';
}

const written = ['text', 'link_color', 'nofollow', 'vertical_centering', 'editor_preview_text'];

/** A text, where no component draws it. */
export const text_hooks: WebHalf = {
  get_html(instance) {
    const tag = instance.run_mode() ? tag_of(instance.element) : 'div';
    return `<${tag}></${tag}>`;
  },
  initialize(instance) {
    const canvas = instance.drawn_node;
    if (!canvas) return;
    instance.autorun(() => canvas.css('white-space', keeps_lines() ? 'pre-wrap' : ''));
    wait_for_use(instance, () => {
      // This has to come before keep_clipped, which sets overflow itself and would otherwise be
      // overruled.
      canvas.css('overflow', instance.edit_mode() ? 'hidden' : 'visible');
      pre_cache(instance, written);
      instance.autorun(() => write(instance, canvas));
      keep_clipped(instance);
    });
  },
};

function write(instance: WebElementInstance, canvas: JQuery): void {
  // Every property is read before the early returns, so the autorun depends on them even in a run
  // that writes nothing.
  const values = Object.fromEntries(
    written.map((name) => [name, evaluate_property(instance, name)]),
  );
  if (instance.is_animating()) return;
  if (!instance.run_mode()) {
    apply_text(instance, canvas, values);
    do_add_an_invisible_div_on_the_top(instance);
    return;
  }
  if (instance.element.element_version(true) < PADDING_VERSION) {
    canvas.css('padding-bottom', evaluate_property(instance, 'padding_vertical') ?? 0);
  }
  // A text out of sight is written only where is_measured_unseen holds for it.
  if (!instance.is_visible() && !is_measured_unseen(instance)) return;
  canvas.css('word-break', 'break-word');
  apply_text(instance, canvas, values);
  // The handlers follow apply_text because that has just replaced what the node contains.
  if (canvas[0]) add_internal_navigation_handlers(canvas[0]);
}

/** While its height may be less than the text needs. */
export function keep_clipped(instance: WebElementInstance): void {
  instance.autorun(() => {
    if (could_clip(instance)) apply_dotdotdot(instance, instance.edit_mode() ? 'letter' : 'words');
    else remove_dotdotdot(instance);
  });
  instance.on_destroy(() => remove_dotdotdot(instance));
}
