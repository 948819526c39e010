/*
 * Indexes the parameters by key, builds one regular expression out of the keys and asks value_fn
 * at each place it finds, so a value that itself looks like a place is not filled again.
 */
import type { ApiParameter } from '@/lang/contracts/api_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import { escape_regex } from './regex_utilities';

const DELIMITERS = new Map([
  ['bracket', ['[', ']']],
  ['less_than', ['<', '>']],
]);

/** Puts the parameters' values into a template, as they are. Of two with one name the first counts. */
export function apply_template_params(
  text: string,
  delimiter: string,
  params: Readonly<Record<string, ApiParameter>> | null | undefined,
  value_fn: (id: string, param: ApiParameter, before: string, behind: string) => AuthorValue,
): string {
  const by_name = new Map<string, [id: string, param: ApiParameter]>();
  for (const [id, param] of Object.entries(params ?? {})) {
    if (param.key && !by_name.has(param.key)) by_name.set(param.key, [id, param]);
  }
  if (!by_name.size) return text;
  // A delimiter that the map does not know stands on both sides: with _*_ the place of the key
  // city is _*_city_*_.
  const [open, close] = (DELIMITERS.get(delimiter) ?? [delimiter, delimiter]).map(escape_regex);
  const names = [...by_name.keys()].map(escape_regex).join('|');
  return text.replace(new RegExp(`${open}(${names})${close}`, 'gi'), (place, name, at) => {
    const found = by_name.get(name);
    if (!found) return place;
    // The texts before and behind are cut from the template, not from what is filled so far. Null
    // or undefined leaves nothing in the place.
    return String(value_fn(...found, text.slice(0, at), text.slice(at + place.length)) ?? '');
  });
}
