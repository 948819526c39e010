/*
 * Draws a link as a plain anchor and keeps its text or icon, address, target and disabled look in
 * step with the element's properties. Once `wait_for_use` lets `initialize` go on, an autorun
 * writes the content that `read_content` gathers, and in run mode `lead_somewhere` registers its
 * own listeners for where the link goes. Content and destination are tracked apart, so a new
 * address alone does not write the text again.
 */
import { internal_navigation_handler } from '@/client/internal_navigation';
import { CLICKABLE_ELEMENT } from '@/constants/runmode';
import { getLink } from '@/core/core_elements/shared/links';
import type { WebHalf } from '@/lang/contracts/element_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property, on_property_change, pre_cache } from '@/lang/evaluation/element_eval';
import { do_add_an_invisible_div_on_the_top } from '@/web/element_types/invisible_layer';
import { wait_for_use } from '@/web/instance/showing';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { type LinkContent, write_link } from './link_content';
import { centre, could_clip } from './text';
import { keep_clipped } from './text_hooks';
import { open_outside_wrapper } from './wrapper_links';

/**
 * `read_content` evaluates exactly these names, so one left out here reaches `write_link` as
 * undefined.
 */
export const shown_properties = [
  'text',
  'font_size',
  'icon',
  'show_icon',
  'background_style',
  'no_html',
  'editor_preview_link',
];

/** A link, where no component draws it. */
export const link_hooks: WebHalf = {
  get_html: (instance) => (instance.run_mode() ? '<a></a>' : '<div></div>'),
  initialize(instance) {
    const node = instance.drawn_node?.[0];
    if (!node) return;
    wait_for_use(instance, () => {
      node.classList.add(CLICKABLE_ELEMENT);
      Object.assign(node.style, {
        whiteSpace: 'pre-wrap',
        textDecoration: 'none',
        wordBreak: 'break-word',
      });
      pre_cache(instance, shown_properties);
      instance.autorun(() => {
        const content = read_content(instance);
        const is_centred = !!evaluate_property(instance, 'vertical_centering');
        write_link(node, content, is_centred || (instance.run_mode() && could_clip(instance)));
        centre(node, is_centred);
        // Has to follow the writing and be repeated in each run: `write_link` replaces the node's
        // children for an icon or a background, and the layer would go with them.
        if (!instance.run_mode()) do_add_an_invisible_div_on_the_top(instance);
      });
      if (!instance.get_static_property('show_icon')) keep_clipped(instance);
      node.addEventListener('click', internal_navigation_handler);
      if (instance.run_mode()) lead_somewhere(instance, node);
    });
  },
};

/** In the editor an example may stand for a text that the app works out. */
export function read_content(instance: WebElementInstance): LinkContent {
  const content: Record<string, AuthorValue> = Object.fromEntries(
    shown_properties.map((name) => [name, evaluate_property(instance, name)]),
  );
  // With a dynamic text and the preview 'Ann' the editor shows 'Ann'. Without a preview, with a
  // static text, or in run mode, `content.text` is shown.
  const is_worked_out = !instance.run_mode() && !instance.element.property('text').is_static();
  const text = (is_worked_out && content.editor_preview_link) || content.text;
  return { ...content, text };
}

/** Where it leads, how, and whether it does so now. */
export function lead_somewhere(instance: WebElementInstance, node: HTMLElement): void {
  // The cast holds for `link_hooks`, which calls this in run mode only, where `get_html` gives an
  // anchor and not a div.
  const link = node as HTMLAnchorElement;
  on_property_change(instance, 'open_in_new_tab', (opens) => {
    link.target = opens ? '_blank' : '_self';
  });
  on_property_change(instance, 'link_disabled', (is_disabled) => {
    instance.state('link_disabled', is_disabled);
    Object.assign(link.style, {
      cursor: is_disabled ? 'not-allowed' : 'pointer',
      pointerEvents: is_disabled ? 'none' : 'auto',
    });
  });
  on_property_change(instance, 'nofollow', (is_unfollowed) => {
    if (is_unfollowed) link.rel = 'nofollow';
  });
  // Runs again when something that `getLink` read changes. Taking `href` away also keeps the link
  // from leading to its former address.
  instance.autorun(() => {
    const address = getLink(instance, false);
    // An empty one would load the page again.
    if (address) link.href = address;
    else link.removeAttribute('href');
  });
  open_outside_wrapper(link);
}
