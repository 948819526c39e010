/*
 * Writes an author's markup into its element and, where stretch_to_fit is set, replaces the plain
 * write with one that lets the height follow. That write waits for updates and for images to load
 * before it measures, and looks again later if the element was visible. A layout resizing key is
 * taken before the wait and turned after the first measurement.
 */
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { wait_for_updates } from '@/u/shared/async/autorun';
import { follow_markup, html_hooks, write_anew } from '@/web/elements/html';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { keep_proportions } from '@/web/pictures';
import { add_layout_resizing_key } from '../../core_elements_utilities/layout_resizing';
import type { LegacyElementModification } from './element_modifications';
import { content_of, frame_of, wait_for_img_tags_loaded } from './shared/text';

/** When the markup may have grown by itself, in milliseconds. */
const LOOKS_AGAIN = [500, 2000];

/** An author's own markup on an older page. The element can grow with it. */
export const html: LegacyElementModification = {
  register: html_hooks.register,
  initialize(instance) {
    const size = (name: 'width' | 'height'): number => evaluate_property(instance, name);
    follow_markup(instance, {
      frame_size: () => ({ width: size('width'), height: size('height') }),
      ...(instance.get_static_property('stretch_to_fit') && { write_inline: growing(instance) }),
    });
  },
  additional_data: { notify_width: keep_proportions },
};

function growing(instance: WebElementInstance): (node: HTMLElement, html: string) => void {
  const write = write_anew();
  let was_visible = false;

  const fit = () => {
    const canvas = instance.drawn_node;
    if (!canvas || instance.is_animating()) return;
    const is_visible = instance.is_visible(true);
    // An element that is hidden now and was hidden at the last look is left alone. The first look
    // after it has been hidden still measures.
    if (!is_visible && !was_visible) return;
    was_visible = is_visible;
    const [content] = content_of(canvas);
    const first = content?.firstElementChild as HTMLElement | null | undefined;
    // Content without a height falls back to its first child: with 0 for the content, 180 for the
    // child and 10 for the frame, 190 is needed. An element of 150 is then set to 190, one of 250
    // to 250.
    const needed = (content?.offsetHeight || first?.offsetHeight || 0) + frame_of(canvas[0]);
    instance.set_height(Math.max(needed, instance.element.get_height()));
  };
  return (_node, html) => {
    const canvas = instance.drawn_node;
    if (!canvas) return;
    const content = content_of(canvas);
    write(content[0] as HTMLElement, html);
    const is_visible = instance.is_visible();
    if (instance.is_animating()) return;
    const key = add_layout_resizing_key();
    wait_for_updates(() =>
      wait_for_img_tags_loaded(content, () => {
        fit();
        key.turn();
      }),
    );
    if (is_visible) for (const wait of LOOKS_AGAIN) instance.setTimeout(fit, wait);
  };
}
