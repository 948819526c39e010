/*
 * Draws a link whose text either makes its element higher or is cut with an ellipsis. Once the
 * element is visible, click handling is attached and an autorun writes the content again as what
 * it reads changes; in run mode the link is also made to lead somewhere. Each write takes one of
 * three paths: content with an image or icon, text that wraps and grows, or text that may end with
 * an ellipsis.
 */
import { internal_navigation_handler } from '@/client/internal_navigation';
import { CLICKABLE_ELEMENT } from '@/constants/runmode';
import { pre_cache } from '@/lang/evaluation/element_eval';
import { do_add_an_invisible_div_on_the_top } from '@/web/element_types/invisible_layer';
import { lead_somewhere, read_content, shown_properties } from '@/web/elements/link';
import { write_link } from '@/web/elements/link_content';
import { remove_dotdotdot } from '@/web/ellipsis';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import type { LegacyElementModification } from './element_modifications';
import { note_width } from './note_width';
import { fit_with_others } from './shared/fitting';
import { apply_dotdotdot, content_of, frame_of } from './shared/text';

/** A link of an older page. It grows with its text, or ends with an ellipsis. */
export const link: LegacyElementModification = {
  initialize(instance) {
    const canvas = instance.drawn_node;
    const node = canvas?.[0];
    if (!node) return;
    instance.wait_for_visible_lite(() => {
      node.classList.add(CLICKABLE_ELEMENT);
      canvas.css({ 'white-space': 'pre-wrap', 'text-decoration': 'none' });
      node.addEventListener('click', internal_navigation_handler);
      pre_cache(instance, shown_properties);
      instance.autorun(() => {
        // Another width breaks the lines elsewhere.
        instance.state('notify_width');
        write(instance, canvas, node);
      });
      if (instance.run_mode()) lead_somewhere(instance, node);
    });
  },
  additional_data: note_width,
};

function write(instance: WebElementInstance, canvas: JQuery, node: HTMLElement): void {
  const content = read_content(instance);
  const shows_text = content.background_style !== 'image' && !content.show_icon;
  const is_shown = instance.run_mode() || instance.responsive_mode();
  canvas.css('user-select', content.background_style === 'none' ? 'none' : '');
  if (!shows_text) {
    // The link may have been written as text before it got an icon or image, so an ellipsis from
    // that time has to go first.
    remove_dotdotdot(instance);
    write_link(node, content, false);
  } else if (is_shown && instance.get_static_property('wrap_when_squizzed')) {
    // Growing happens in run and responsive mode alone. In other modes the same link takes the
    // path below, where the edit mode leaves out the ellipsis.
    canvas.css('word-break', 'break-word');
    grow_with(instance, canvas, () =>
      write_link(content_of(canvas)[0] as HTMLElement, content, false),
    );
  } else {
    write_link(node, content, true);
    if (!instance.edit_mode()) apply_dotdotdot(instance, 'words');
  }
  // The three paths meet here, so outside run mode the invisible layer is added after the content,
  // whichever way it was written.
  if (!instance.run_mode()) do_add_an_invisible_div_on_the_top(instance);
}

function grow_with(instance: WebElementInstance, canvas: JQuery, write_text: () => void): void {
  instance.wait_for_visible_lite(() =>
    fit_with_others({
      write: write_text,
      measure: () => (content_of(canvas)[0]?.offsetHeight ?? 0) + frame_of(canvas[0]),
      fit(height = 0) {
        // Content of 36 with a frame of 4 measures 40: an element of 30 is set to 40, one of 60 to
        // 60. A missing measurement counts as 0 and gives the element's own height.
        instance.set_height(Math.max(height, instance.element.get_height()));
      },
    }),
  );
}
