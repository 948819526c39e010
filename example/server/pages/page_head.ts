import { escape_markup } from '../../../src/u/shared/escape_markup.ts';
import { parts_of } from '../../../src/web/page_parts.ts';
import type { Definition } from '../../app/ship.ts';
import { records_in, type Stored } from '../../app/stored_forms.ts';

/** Evaluates properties of the page as somebody sees them who is not signed in. */
export type ReadWords = (page: string, names: string[]) => Promise<Record<string, string>>;

const WORDS = ['title', 'meta_title', 'meta_description', 'meta_image', 'html_header'];

/** Of search engines, previews of links, and the author's own scripts. */
export interface Written {
  head: string;
  body: string;
  /** Of the runtime, which the page loads beside the main script. */
  parts: string[];
}

/**
 * What stands in the document of a web page before any script runs: texts of the page, which may hold
 * data, and the author's markup.
 */
export async function written_for(
  definition: Definition,
  name: string,
  read: ReadWords,
): Promise<Written> {
  const pages = records_in(definition.pages).map(([, page]) => page);
  const page = pages.find((one) => one.name === name) ?? pages.find((one) => one.name === '404');
  const properties = (page?.properties ?? {}) as Stored;
  const words: Record<string, string> = {};
  for (const one of WORDS) words[one] = fixed_text(properties[one]) ?? '';
  const dynamic = WORDS.filter((one) => fixed_text(properties[one]) === undefined);
  if (page && dynamic.length) Object.assign(words, await read(page.name, dynamic));

  const of_app = (setting: string) => fixed_text(definition.settings?.client_safe?.[setting]) ?? '';
  const title = words.meta_title || words.title || definition._id;
  const { meta_description: description, meta_image: image } = words;
  const head = [
    `<title>${escape_markup(title)}</title>`,
    meta('name', 'description', description),
    meta('property', 'og:title', title),
    meta('property', 'og:description', description),
    meta('property', 'og:image', image?.replace(/^\/\//, 'https://')),
    of_app('custom_header_meta_tag_content'),
    words.html_header,
  ];
  const { element_definitions: reusable_elements, plugins, settings } = definition;
  return {
    head: head.filter(Boolean).join('\n    '),
    parts: page ? parts_of({ page, reusable_elements, plugins, settings }) : [],
    body: of_app('custom_header_meta_tag_body_content'),
  };
}

const meta = (kind: string, name: string, content?: string): string =>
  content ? `<meta ${kind}="${name}" content="${escape_markup(content)}" />` : '';

/** Nothing for a text that has to be evaluated. */
function fixed_text(value: unknown): string | undefined {
  if (value == null) return '';
  if (typeof value !== 'object') return String(value);
  const { type, entries } = value as Stored;
  if (type !== 'TextExpression') return undefined;
  const parts = Object.entries(entries ?? {})
    .sort(([one], [other]) => Number(one) - Number(other))
    .map(([, part]) => part);
  return parts.every((part) => typeof part === 'string') ? parts.join('') : undefined;
}
