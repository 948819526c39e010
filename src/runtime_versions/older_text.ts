import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import type { Instance } from '@/lang/evaluation/instance';
import { safe_require } from '@/shared/safe_require';
import { wait_for_updates } from '@/u/shared/async/autorun';
import { rgb_to_hex } from '@/u/shared/colors';

/** An instance on a web page that is laid out by the older engine. */
interface WebInstance extends Instance {
  get_canvas(): HTMLElement;
  is_animating(): boolean;
  is_visible(): boolean;
  set_height(pixels: number): void;
  autorun(fn: () => void): void;
}

/** What only web pages have, and offer through the module registry. */
const page = () => ({
  ...safe_require('./u/client/dom'),
  ...safe_require('./core/core_elements/core_elements_utilities/element_utils'),
});

const WEB_ADDRESS =
  /(?:(?:https?|ftp|file):\/\/|www\.|ftp\.)(?:\([-A-Z0-9+&@#/%=~_|$?!:,.]*\)|[-A-Z0-9+&@#/%=~_|$?!:,.])*(?:\([-A-Z0-9+&@#/%=~_|$?!:,.]*\)|[A-Z0-9+&@#/%=~_|$])/gi;
const EMAIL_ADDRESS = /[a-z0-9+._-]+@[a-z0-9._-]+\.[a-z0-9_-]+/gi;

/** Marks addresses in a text up as links. */
export function recognize_links(
  text: string,
  { nofollow, link_color }: { nofollow?: AuthorValue; link_color?: AuthorValue },
): string {
  const code = link_color && rgb_to_hex(link_color).code;
  const coloured = (tag: string) => (code ? `[color=${code}]${tag}[/color]` : tag);
  return text
    .replace(WEB_ADDRESS, (address) => {
      const target = address.includes('http') ? address : `http://${address}`;
      return coloured(`[url=${target}${nofollow ? ' nofollow=true' : ''}]${address}[/url]`);
    })
    .replace(EMAIL_ADDRESS, (address) => coloured(`[email=${address}]${address}[/email]`));
}

const drawn_with = ['text', 'font_size', 'padding_vertical', 'line_height', 'rotation_angle'];

/**
 * Draws the text of a web page's text element and keeps the element as high as its text, as runtime
 * versions up to 3 did: an invisible text keeps its height.
 */
export function apply_dynamic_properties_text(instance: WebInstance): void {
  const { element } = instance;
  const is_set = (name: string) => !!instance.get_static_property(name);
  const is_responsive = () => !!element.root()?.use_responsive_algorithm();
  let latest: Record<string, AuthorValue> = {};
  let last_drawn: string | undefined;
  let was_visible = false;

  function draw(block: HTMLElement): void {
    const { bbcode_to_html, has_bbcode } = page();
    let text: AuthorValue = latest.text ?? '';
    if (is_set('recognize_links') && instance.run_mode() && typeof text === 'string') {
      text = recognize_links(text, {
        nofollow: evaluate_property(instance, 'nofollow'),
        link_color: evaluate_property(instance, 'link_color'),
      });
    }
    if (is_set('no_bbcode') && has_bbcode(text)) {
      block.textContent = text;
      block.style.whiteSpace = 'pre-wrap';
    } else block.innerHTML = bbcode_to_html(text);
  }

  function draw_to_fit(canvas: HTMLElement): void {
    const is_visible = instance.is_visible();
    if (instance.is_animating() || !(is_visible || was_visible)) return;
    const block = content_of(canvas);
    if (!String(latest.text ?? '').includes(' ')) block.style.wordBreak = 'break-word';
    was_visible = is_visible;
    if (is_visible) last_drawn = JSON.stringify(latest);
    draw(block);
    const { rotation_angle } = latest;
    if (rotation_angle && rotation_angle !== 180) return;
    const height = block.offsetHeight + frame_of(canvas);
    const least = is_set('shrink_if_less_high') ? 0 : element.get_height();
    instance.set_height(Math.max(height, least));
  }

  instance.autorun(() => {
    // Read for its own sake: another width breaks the lines elsewhere.
    instance.state('notify_width');
    latest = Object.fromEntries(
      drawn_with.map((name) => [name, evaluate_property(instance, name)]),
    );
    const canvas = instance.get_canvas();
    if (!instance.run_mode() && !instance.responsive_mode()) {
      draw(canvas);
      clip_again(canvas);
      page().do_add_an_invisible_div_on_the_top(instance);
      return;
    }
    if (is_responsive()) canvas.style.paddingBottom = `${latest.padding_vertical ?? 0}px`;
    const stretches = is_responsive() ? !is_set('cut_off_content') : is_set('stretch_to_fit');
    if (!stretches) {
      if (!instance.is_visible()) return;
      draw(canvas);
      clip_again(canvas);
    } else if (JSON.stringify(latest) !== last_drawn) {
      const measured = page().add_layout_resizing_key();
      wait_for_updates(() => {
        try {
          draw_to_fit(canvas);
        } finally {
          measured.turn();
        }
      });
    }
  });
}

/** Tells what cuts long texts off that there is another one. */
const clip_again = (canvas: HTMLElement) => canvas.dispatchEvent(new Event('update.dot'));

function content_of(canvas: HTMLElement): HTMLElement {
  return canvas.querySelector<HTMLElement>('.content') ?? page().div('content', canvas);
}

const frame_of = (canvas: HTMLElement): number => {
  const style = getComputedStyle(canvas);
  return [style.paddingTop, style.paddingBottom, style.borderTopWidth, style.borderBottomWidth]
    .map(Number.parseFloat)
    .reduce((sum, size) => sum + (size || 0), 0);
};
