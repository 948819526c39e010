import { get_static_icon, ICON_SIZE } from '@/core/core_elements/shared/icons';
import { log } from '@/logger';
import { get_or_make } from '@/u/shared/get_or_make';

/** The classes of an icon are those of a font, which comes with the first one. */
export const load_icon_font = (): void =>
  void import('font-awesome/css/font-awesome.min.css').catch(log);

const SVG = 'http://www.w3.org/2000/svg';
const RETRIEVER = 'kestro-icon-retriever';
const glyphs = new Map<string, string>();

/** A picture of the icon's glyph. */
export const get_icon_svg = (class_name: string, icon_class: string): SVGElement =>
  get_svg_canvas(
    class_name,
    get_or_make(glyphs, icon_class, () => find_glyph(icon_class)),
  );

function find_glyph(icon_class: string): string {
  const known = icon_class.split(' ').map(get_static_icon).find(Boolean);
  return known ?? glyph_of_style(icon_class);
}

/** Of a font that the page's author has brought along. */
function glyph_of_style(icon_class: string): string {
  let node = document.getElementById(RETRIEVER);
  if (!node) {
    node = document.createElement('i');
    node.id = RETRIEVER;
    node.style.cssText = 'display: none; position: absolute;';
    document.body.append(node);
  }
  node.className = icon_class;
  const { content } = getComputedStyle(node, ':before');
  return content === 'none' ? '' : content.replaceAll('"', '');
}

/** Draws the glyph in a square, in the colour of the text around it. */
export function get_svg_canvas(
  class_name: string,
  glyph: string,
  left = 0,
  top = -18,
  anchor = 'middle',
): SVGElement {
  const picture = document.createElementNS(SVG, 'svg') as SVGElement;
  picture.setAttribute('viewBox', `${left} ${top} ${ICON_SIZE} ${ICON_SIZE}`);
  picture.setAttribute('width', '100%');
  picture.setAttribute('height', '100%');
  const text = document.createElementNS(SVG, 'text');
  const attributes = { class: class_name, x: '50%', y: '50%', 'text-anchor': anchor };
  for (const [name, value] of Object.entries(attributes)) text.setAttribute(name, value);
  Object.assign(text.style, { fontSize: `${ICON_SIZE}px`, fill: 'currentColor' });
  text.textContent = glyph;
  picture.append(text);
  return picture;
}
