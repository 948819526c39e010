/*
 * Fills the node of a link with one of three contents, tried in a fixed order.
 */
import type { AuthorValue } from '@/lang/contracts/values';
import { bbcode_to_html } from '@/web/bbcode_to_html';
import { load_icon_font } from './glyphs';
import { write_text } from './text';

export interface LinkContent {
  background_style?: AuthorValue;
  show_icon?: AuthorValue;
  icon?: AuthorValue;
  text?: AuthorValue;
}

/** A link shows its text, an icon, or nothing but its background. */
export function write_link(node: HTMLElement, content: LinkContent, has_box: boolean): void {
  // An image background wins over an icon, and the node is emptied so that no earlier text stays.
  if (content.background_style === 'image') {
    node.replaceChildren();
  } else if (content.show_icon) {
    // The icon's `div` is drawn in this font, so the font is asked for here.
    load_icon_font();
    const icon = document.createElement('div');
    icon.className = `${content.icon ?? ''} inner-element`;
    Object.assign(icon.style, { fontFamily: 'FontAwesome', paddingLeft: '3px' });
    node.replaceChildren(icon);
  } else {
    // The empty text that is left after trimming is still written.
    write_text(node, { html: bbcode_to_html(content.text, true).trim() }, has_box);
  }
}
