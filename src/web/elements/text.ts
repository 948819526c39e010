import { replace_links_emails } from '@/core/core_elements/shared/text';
import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { is_fitting_height, max_height_css } from '@/lang/evaluation/element_props';
import { or_throw } from '@/lib';
import { has_bbcode } from '@/u/client/dom';
import { bbcode_to_html } from '@/web/bbcode_to_html';

export type WebText =
  | { html: string; text?: undefined; cssStyle?: undefined }
  | { html?: undefined; text: string; cssStyle?: { 'white-space': 'pre-wrap' } };

/** Since this runtime version pages show the line breaks of a text by themselves. */
export const keeps_lines = (): boolean => or_throw().kestro_version() >= 10;

/** Gives a property of the element, as the caller has it. */
type Read = (name: 'text' | 'editor_preview_text' | 'link_color' | 'nofollow') => AuthorValue;

/** What a text element shows on a web page. Reads its properties as the running computation. */
export const computeText = (instance: ElementInstance): WebText =>
  text_of(instance, (name) => evaluate_property(instance, name));

function text_of(instance: ElementInstance, read: Read): WebText {
  const text = shown_text(instance, read);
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
        link_color: read('link_color'),
        nofollow: read('nofollow'),
      })
    : text;
  return { html: bbcode_to_html(linked, keeps_lines()) };
}

/** In the editor an example may stand for a text that the app works out. */
function shown_text(instance: ElementInstance, read: Read): unknown {
  const text = read('text');
  if (instance.run_mode() || !text || instance.element.property('text').is_static()) return text;
  return read('editor_preview_text') || text;
}

/** The boxes that texts have for themselves, by the nodes around them. */
const boxes = new WeakMap<HTMLElement, HTMLElement>();

/** A text that is centred or clipped stands in a box of its own, which outlives its changes. */
export function write_text(node: HTMLElement, { html, text }: WebText, has_box: boolean): void {
  let target = node;
  if (has_box) {
    target = boxes.get(node) ?? document.createElement('div');
    boxes.set(node, target);
    if (target.parentElement !== node) node.replaceChildren(target);
  }
  if (html === undefined) {
    target.textContent = text;
    return;
  }
  node.addEventListener('error', hide_lost_picture, true);
  target.innerHTML = html;
}

/** Of one with a size the browser would show a frame and a mark. It keeps its room. */
function hide_lost_picture({ target }: Event): void {
  if (target instanceof HTMLImageElement) target.style.visibility = 'hidden';
}

/** The text stands in the middle of the element's height. */
export const centre = (node: HTMLElement | undefined, is_centred: boolean): void =>
  void node?.classList.toggle('kestro-r-vertical-center', is_centred);

type Properties = Partial<Record<Parameters<Read>[0] | 'vertical_centering', AuthorValue>>;

/** For elements that no component draws: writes the text into the element's node. */
export function apply_text(
  instance: ElementInstance,
  canvas: JQuery,
  properties: Properties,
): void {
  const text = text_of(instance, (name) => properties[name]);
  const { cssStyle } = text;
  canvas.css('white-space', cssStyle || keeps_lines() ? 'pre-wrap' : '');
  const is_newer = instance.element.is_responsive_v1();
  const is_clipped = () => (!!cssStyle || instance.run_mode()) && could_clip(instance);
  const is_centred = is_newer && !!properties.vertical_centering;
  const [node] = canvas;
  if (node) write_text(node, text, is_centred || (is_newer && is_clipped()));
  centre(node, is_centred);
}

/** Whether the element's height can be less than its text needs. */
export function could_clip(instance: ElementInstance): boolean {
  if (max_height_css(instance)) return true;
  return instance.parent()?.element.container_layout() === 'row'
    ? evaluate_property(instance, 'vert_alignment') === 'stretch'
    : !is_fitting_height(instance);
}
