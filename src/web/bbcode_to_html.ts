import {
  address_of,
  type BBNode,
  type BBTag,
  read_bbcode,
  text_of,
} from '@/core/core_elements/shared/bbcode';
import { optimize_image } from '@/core/core_elements/shared/image_utils';
import { escape as escaped } from '@/u/client/dom';
import { own } from '@/u/shared/k_object';
import { family_css } from './looks/texts';

/*
 * Texts come from users, and what this gives becomes markup of the page. So everything is escaped that
 * isn't made here, and a tag's value is taken only where it is what the tag asks for.
 */

/** The markup of a text. `keeps_lines` says that the page shows line breaks by itself. */
export function bbcode_to_html(text: unknown, keeps_lines = false): string {
  if (text == null) return '';
  const html = draw(read_bbcode(`${text}`), true);
  return keeps_lines ? html : html.replace(/\n/g, '<br>');
}

/** A block ends its own line, so that the break behind it shows none. */
function draw(nodes: readonly BBNode[], starts_line = false): string {
  let is_at_start = starts_line;
  return nodes
    .map((node) => {
      if (typeof node !== 'string') {
        const block = own(blocks, node.tag);
        is_at_start = !!block;
        return block ? block(node) : (own(inline, node.tag)?.(node) ?? '');
      }
      const shown = is_at_start ? node.replace(/^\n+/, '') : node;
      if (shown) is_at_start = false;
      return escaped(shown);
    })
    .join('');
}

type Draw = (tag: BBTag) => string;

const plain =
  (name: string): Draw =>
  ({ content }) =>
    `<${name}>${draw(content)}</${name}>`;

const styled = (style: string, content: readonly BBNode[]): string =>
  style ? `<span style="${escaped(style)}">${draw(content)}</span>` : draw(content);

const COLOUR =
  /^(?:#[\da-f]{3,8}|[a-z]+|rgba?\([\d\s.,%]+\)|var\(--[\w-]+\)|rgba\(var\(--[\w-]+\),[\s\d.]+\))$/i;

const FONT = /^(?:[\p{L}\p{N} _-]+|var\(--font_[\w-]+\))$/u;

/** In pixels, as on phones. */
const sizes = { 1: 12, 2: 14, 3: 16, 4: 18, 5: 22, 6: 28, 7: 36 };

const link: Draw = (tag) => {
  const address = address_of(tag);
  const text = draw(tag.content);
  if (!address) return text;
  const follows = /\snofollow=true\b/.test(tag.value ?? '') ? ' rel="nofollow"' : '';
  return `<a href="${escaped(address)}"${follows}>${text}</a>`;
};

/** Tags that leave the text in its line. */
const inline: Record<string, Draw> = {
  b: plain('b'),
  i: plain('i'),
  u: plain('u'),
  s: plain('s'),
  sup: plain('sup'),
  sub: plain('sub'),
  color: ({ value = '', content }) =>
    styled(COLOUR.test(value.trim()) ? `color: ${value.trim()}` : '', content),
  font: ({ value = '', content }) =>
    styled(FONT.test(value) ? `font-family: ${family_css(value)}` : '', content),
  size({ value = '', content }) {
    const size = own(sizes as Record<string, number>, value.trim());
    return styled(size ? `font-size: ${size}px; line-height: 1.2` : '', content);
  },
  url: link,
  email: link,
  a: link,
};

const aligned =
  (side: string): Draw =>
  ({ content }) =>
    `<div style="text-align: ${side}">${draw(without_end(content), true)}</div>`;

const list: Draw = ({ tag, content }) => {
  const items = content.filter(
    (node): node is BBTag => typeof node !== 'string' && node.tag === 'li',
  );
  return `<${tag}>${items.map(item).join('')}</${tag}>`;
};
const item: Draw = ({ content }) => `<li>${draw(without_end(content), true)}</li>`;

/** Tags that stand between the lines. */
const blocks: Record<string, Draw> = {
  left: aligned('left'),
  center: aligned('center'),
  right: aligned('right'),
  justify: aligned('justify'),
  ul: list,
  ol: list,
  li: item,
  hr: () => '<hr>',
  img({ value = '', content }) {
    const address = optimize_image(text_of(content).trim());
    if (!address) return '';
    const [, width, height] = /^(\d+)x(\d+)$/.exec(value.trim()) ?? [];
    const size = width ? ` width="${width}" height="${height}"` : '';
    // So it takes no room if it can't be loaded, unless it has a size.
    return `<img src="${escaped(address)}" alt=""${size}>`;
  },
};

/** The line break that ends a block shows none. */
function without_end(nodes: readonly BBNode[]): BBNode[] {
  const last = nodes.at(-1);
  return typeof last === 'string' ? [...nodes.slice(0, -1), last.replace(/\n$/, '')] : [...nodes];
}
