import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { ICON_SETS } from '../../../src/constants/icon_sets.ts';
import { ICONS_CONTENT } from '../../../src/core/core_elements/shared/icons_content.ts';
import { get_or_make } from '../../../src/u/shared/get_or_make.ts';
import type { Definition } from '../../app/ship.ts';
import { draw_cover, pictures } from '../../covers.ts';
import { definition as elements } from '../../elements/definition.ts';
import type { Routes } from '../answer.ts';

const modules = join(import.meta.dirname, '../../../node_modules');

/** Of icons that elements begin with, "phosphor star" and "phosphor fill star". */
const first_icons = Object.values(ICON_SETS.phosphor?.defaults ?? {}).map((icon) =>
  ['phosphor', icon].flat().join(' '),
);

/** The names in icon texts like those, by variant. */
function icons_of(...apps: Definition[]): Map<string, Set<string>> {
  const icons = new Map<string, Set<string>>();
  const texts = JSON.stringify([first_icons, apps]).matchAll(/"phosphor (?:(\w+) )?([\w-]+)"/g);
  for (const [, variant = 'regular', name = ''] of texts) {
    get_or_make(icons, variant, () => new Set()).add(name);
  }
  return icons;
}

/** What the apps look like, beyond their definition. */
export const look_routes = (served: { definition: Definition }): Routes => ({
  /** The sprites of the apps' icon set, with the icons that they show. */
  'GET /static/icon_libraries/*': async (_request, file) => {
    if (file === 'fontawesome-4.7.0.svg') return svg(await glyph_sprite());
    const variant = /^phosphor-2\.1\.0-(\w+)\.svg$/.exec(file)?.[1] ?? '';
    const names = icons_of(served.definition, elements).get(variant);
    if (!names) return no_such(file);
    const symbols = await Promise.all([...names].map((name) => symbol(variant, name)));
    return svg(sprite(symbols));
  },

  /** "/covers/Mystery/The%20Moonstone/Wilkie%20Collins.svg" */
  'GET /covers/*': (_request, path) => {
    const [genre = '', title = '', author = ''] = path
      .replace(/\.svg$/, '')
      .split('/')
      .map(decodeURIComponent);
    const cover = draw_cover({ genre: genre.toLowerCase(), title, author });
    return svg(cover);
  },
  'GET /pictures/*': (_request, file) => {
    const name = file.replace(/\.svg$/, '');
    const draw = Object.hasOwn(pictures, name) ? pictures[name] : undefined;
    return draw ? svg(draw()) : no_such(file);
  },

  'GET /fonts/*': async (_request, file) => {
    if (!/^[\w-]+\/\w+\/\w+\.ttf$/.test(file)) return no_such(file);
    const font = await readFile(join(modules, '@expo-google-fonts', file)).catch(() => undefined);
    return font ? new Response(font, { headers: { 'content-type': 'font/ttf' } }) : no_such(file);
  },
});

const svg = (drawing: string) =>
  new Response(drawing, { headers: { 'content-type': 'image/svg+xml' } });

const sprite = (symbols: string[]) =>
  `<svg xmlns="http://www.w3.org/2000/svg">${symbols.join('\n')}</svg>`;

const no_such = (file: string) =>
  Response.json({ message: `There is no file ${file}` }, { status: 404 });

/** Nothing for a text that only looks like the name of an icon. */
async function symbol(variant: string, name: string): Promise<string> {
  const file = variant === 'regular' ? name : `${name}-${variant}`;
  const path = join(modules, '@phosphor-icons/core/assets', variant, `${file}.svg`);
  const drawing = await readFile(path, 'utf8').catch(() => '');
  return drawing
    .replace(/<svg[^>]*>/, `<symbol id="${name}" viewBox="0 0 256 256">`)
    .replace('</svg>', '</symbol>');
}

/**
 * The whole set from which elements have their icon until an author chooses one. It comes as a font,
 * whose glyphs stand upside down on their line, 1536 above it and 256 below.
 */
async function glyph_sprite(): Promise<string> {
  const font = await readFile(join(modules, 'font-awesome/fonts/fontawesome-webfont.svg'), 'utf8');
  const drawn = /<glyph [^>]*?unicode="&#x(\w+);"(?: horiz-adv-x="(\d+)")?\s+d="([^"]+)"/g;
  const glyphs = new Map<string, string>();
  for (const [, code = '', width = '1536', path] of font.matchAll(drawn)) {
    const glyph = String.fromCodePoint(Number.parseInt(code, 16));
    const box = `viewBox="0 -1536 ${width} 1792"`;
    glyphs.set(glyph, `${box}><path transform="scale(1,-1)" d="${path}"/>`);
  }
  const symbols = Object.entries(ICONS_CONTENT).map(
    ([name, glyph]) => `<symbol id="${name}" ${glyphs.get(glyph) ?? '>'}</symbol>`,
  );
  return sprite(symbols);
}
