import { STATIC_NODE } from '@/db/values/class_names';
import * as value_registry from '@/db/values/value_registry';
import type { AuthorValue } from '@/lang/contracts/values';
import { start_of } from '@/u/shared/start_of';

const removed = /[!-*,./:-@\\^-`{}~\u2018\u2019]/g;

/** Whole words up to the limit in lower case, joined by hyphens. May come out one character longer. */
export function make_URL_friendly_string(text: string, limit = 75): string {
  const [first = '', ...words] = text.split(' ');
  return (first.length > limit ? start_of(first, limit + 1) : join_words(first, words, limit))
    .toLowerCase()
    .replace(removed, '')
    .replace(/[ \n]/g, '-');
}

function join_words(first: string, words: string[], limit: number): string {
  let joined = first;
  for (const word of words) {
    if (joined.length + word.length > limit) break;
    joined += ` ${word}`;
  }
  return joined;
}

/**
 * Names a thing in the address of a page: by its slug, else by what its readable field says and its
 * id. What is no thing comes back as it is.
 */
export function get_data_to_send(value: AuthorValue, readable_field?: string | null): AuthorValue {
  if (!value) return value;
  if (value_registry.is(value, STATIC_NODE)) return null;
  const id = id_of(value);
  if (!id) return value;
  const read = (field: string) => value.child?.(field)?.get();
  const slug = read('Slug');
  if (slug && typeof slug === 'string') return slug;
  const title = readable_field && read(readable_field);
  return title ? `${make_URL_friendly_string(String(title))}-${id}` : id;
}

const id_of = (value: AuthorValue): string | undefined =>
  typeof value._id === 'function' ? value._id() : value.id;
