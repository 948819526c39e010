/*
 * Serves one SVG sprite per icon variant, made of just the icons that two app definitions mention.
 * The names are gathered once, when the module loads; a request then looks up its variant, reads
 * those drawings from the icon package and joins them as symbols.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { definition as reading_list } from '../app/definition.ts';
import { definition as elements } from '../elements/definition.ts';
import type { Routes } from './server.ts';

const assets = join(import.meta.dirname, '../../node_modules/@phosphor-icons/core/assets');

/** The names in icon texts like "phosphor star" and "phosphor fill star", by variant. */
const shown = new Map<string, Set<string>>();
// Searching the JSON text finds icons at any depth of a definition: "phosphor star" puts star
// under regular, "phosphor fill star" puts it under fill.
for (const [, variant = 'regular', name = ''] of JSON.stringify([reading_list, elements]).matchAll(
  /"phosphor (?:(\w+) )?([\w-]+)"/g,
)) {
  shown.set(variant, (shown.get(variant) ?? new Set()).add(name));
}

/** The sprites of the apps' icon set, with the icons that they show. */
export const icon_routes: Routes = {
  'GET /static/icon_libraries/*': async (_request, file) => {
    const variant = /^phosphor-2\.1\.0-(\w+)\.svg$/.exec(file)?.[1] ?? '';
    const names = shown.get(variant);
    // A variant that neither definition mentions ends here, before any file is read.
    if (!names) return Response.json({ message: `No icons in ${file}` }, { status: 404 });
    const symbols = await Promise.all([...names].map((name) => symbol(variant, name)));
    return new Response(`<svg xmlns="http://www.w3.org/2000/svg">${symbols.join('\n')}</svg>`, {
      headers: { 'content-type': 'image/svg+xml' },
    });
  },
};

async function symbol(variant: string, name: string): Promise<string> {
  // The regular star is regular/star.svg, the filled one fill/star-fill.svg.
  const file = variant === 'regular' ? name : `${name}-${variant}`;
  const drawing = await readFile(join(assets, variant, `${file}.svg`), 'utf8');
  return drawing
    .replace(/<svg[^>]*>/, `<symbol id="${name}" viewBox="0 0 256 256">`)
    .replace('</svg>', '</symbol>');
}
