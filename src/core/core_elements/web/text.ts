import type { ElementInstance } from '@/core/element_instance';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { is_fitting_height, max_height_css } from '@/lang/evaluation/element_props';
import { or_throw } from '@/lib';
import { has_bbcode } from '@/u/client/dom';
import { bbcode_to_html } from '@/web/bbcode_to_html';
import { replace_links_emails } from '../shared/text';

export type WebText =
  | { html: string; text?: undefined; cssStyle?: undefined }
  | { html?: undefined; text: string; cssStyle?: { 'white-space': 'pre-wrap' } };

/** Since this runtime version pages show the line breaks of a text by themselves. */
export const keeps_lines = (): boolean => or_throw().kestro_version() >= 10;

/** What a text element shows on a web page. Reads its properties as the running computation. */
export function computeText(instance: ElementInstance): WebText {
  const text = shown_text(instance);
  const with_links = !!instance.get_static_property('recognize_links');
  const has_markup = typeof text === 'string' && has_bbcode(text);
  // An author who wants no markup may still show some: then it stands there as it was written.
  if (instance.get_static_property('no_bbcode') && (has_markup || !with_links)) {
    return { text: `${text ?? ''}`, cssStyle: { 'white-space': 'pre-wrap' } };
  }
  if (!with_links && !has_markup && keeps_lines()) return { text: `${text ?? ''}` };
  const linked = with_links
    ? replace_links_emails(instance, {
        text,
        link_color: evaluate_property(instance, 'link_color'),
        nofollow: evaluate_property(instance, 'nofollow'),
      })
    : text;
  return { html: bbcode_to_html(linked, keeps_lines()) };
}

/** In the editor an example may stand for a text that the app works out. */
function shown_text(instance: ElementInstance): unknown {
  const text = evaluate_property(instance, 'text');
  if (instance.run_mode() || !text || instance.element.property('text').is_static()) return text;
  return evaluate_property(instance, 'editor_preview_text') || text;
}

/** Whether the element's height can be less than its text needs. */
export function could_clip(instance: ElementInstance): boolean {
  if (max_height_css(instance)) return true;
  return instance.parent()?.element.container_layout() === 'row'
    ? evaluate_property(instance, 'vert_alignment') === 'stretch'
    : !is_fitting_height(instance);
}
