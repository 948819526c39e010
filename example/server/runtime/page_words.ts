import type { AuthorValue, StoredJSON } from '@/lang/contracts/values';
import { evaluate } from '@/lang/evaluation/expression_eval';
import { get_basic_datasources } from '@/lang/evaluation/page_state';
import { S, shrink } from '@/lang/json/shrinks';
import { extend, or_throw } from '@/lib';
import { log } from '@/logger';
import { get_page_thing } from '@/services/client/page_thing';
import { ensure_kestro_error } from '@/u/shared/errors';
import { escape_markup } from '@/u/shared/escape_markup';
import { make_run, within } from './app.ts';
import type { Host, Reader } from './host.ts';
import { at_once } from './steps.ts';

/** The page's own markup, in which data are no markup. */
const MARKUP = ['html_header'];

/**
 * What properties of a web page say of the thing that its address names, as text. One that can't be
 * evaluated says nothing.
 */
export function page_words(
  page_name: string,
  names: readonly string[],
  reader: Reader,
  host: Host,
): Record<string, string> {
  const run = make_run(host, 'UTC', reader);
  return within(run, () => {
    const { app, location } = or_throw();
    const page = app().get_page_by_name(page_name);
    if (!page) return {};
    const pageparam = { ...or_throw().pageparam, get: () => get_page_thing(location) };
    const context = { datasources: get_basic_datasources(page), in_pageservice: true };
    const read = (stored: AuthorValue): string =>
      String(at_once(() => evaluate(stored, context)[0]) ?? '');
    const say = (name: string): string => {
      const stored = page.json._raw()?.[S.properties]?.[shrink(name)];
      try {
        return MARKUP.includes(name) ? markup_of(stored, read) : read(stored);
      } catch (thrown) {
        log(ensure_kestro_error(thrown).extend({ page_name, name }));
        return '';
      }
    };
    return extend({ pageparam }, () => Object.fromEntries(names.map((name) => [name, say(name)])));
  });
}

function markup_of(stored: StoredJSON, read: (part: AuthorValue) => string): string {
  const entries = Object.entries(stored?.[shrink('entries')] ?? { 0: stored });
  return entries
    .sort(([one], [other]) => Number(one) - Number(other))
    .map(([, part]) => (typeof part === 'string' ? part : escape_for_scripts(read(part))))
    .join('');
}

/** It may stand in a text of a script as well, which it doesn't end. */
const escape_for_scripts = (text: string): string =>
  escape_markup(text).replace(/[\\`$]/g, (character) => `&#${character.charCodeAt(0)};`);
