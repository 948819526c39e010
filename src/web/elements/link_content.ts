import { createRoot } from 'solid-js';
import { parse_icon } from '@/constants/icon_sets';
import { IconItemComponent } from '@/core/core_elements/components/IconItemComponent';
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
  if (content.background_style === 'image') {
    node.replaceChildren();
  } else if (content.show_icon) {
    node.replaceChildren(draw_icon(`${content.icon ?? ''}`));
  } else {
    write_text(node, { html: bbcode_to_html(content.text, true).trim() }, has_box);
  }
}

/** As large as the link's text: a glyph of the icon font, or a picture from another icon set. */
function draw_icon(name: string): HTMLElement {
  const box = document.createElement('div');
  box.className = 'inner-element';
  box.style.paddingLeft = '3px';
  const icon = parse_icon(name);
  if (icon && icon.set !== 'fa') {
    const picture = createRoot(() => IconItemComponent({ icon })) as SVGElement;
    Object.assign(picture.style, { width: '1em', height: '1em' });
    box.append(picture);
    return box;
  }
  load_icon_font();
  box.className += ` ${name}`;
  box.style.fontFamily = 'FontAwesome';
  return box;
}
