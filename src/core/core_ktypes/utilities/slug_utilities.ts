import { make_URL_friendly_string } from '@/core/core_elements/shared/slugs';
import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import { extend, or_throw } from '@/lib';

export { create_slug_watcher } from './slug_watcher';

/*
 * A slug is a readable text that names one thing of its type: it can stand in the address of a page
 * in place of the thing's id.
 */

export const MAX_SLUG_LENGTH = 250;

interface SlugLookup {
  appname: string;
  app_version: string;
  type: string | null | undefined;
  slug_value: string | null | undefined;
  ignore_privacy_rules?: boolean;
}

/** What the author of a slug is told; null for one of the right form. */
export function bad_slug_formatting_message(text: string): string | null {
  const entered = 'The slug value that you have entered';
  if (text.length > MAX_SLUG_LENGTH) {
    return `${entered} contains more than ${MAX_SLUG_LENGTH} characters. A slug should have less than ${MAX_SLUG_LENGTH} characters.`;
  }
  if (/(^|-)\d{13}x\d{18}$/.test(text)) {
    return `${entered} is not correctly formatted. A slug can't end with a Thing's unique ID.`;
  }
  if (text !== make_URL_friendly_string(text, MAX_SLUG_LENGTH)) {
    return `${entered} is not correctly formatted. A slug should be composed of only lowercase letters, digits, or hyphens.`;
  }
  return null;
}

export const format_correctly = (text: string): string =>
  make_URL_friendly_string(text, MAX_SLUG_LENGTH).slice(0, MAX_SLUG_LENGTH);

/** Whether the thing may have the slug. */
export function is_slug_valid(
  appname: string,
  app_version: string,
  type: string,
  slug_value: string | null | undefined,
  thing?: AuthorValue,
): boolean {
  if (!slug_value) return true;
  if (bad_slug_formatting_message(slug_value)) return false;
  return is_slug_unique({ appname, app_version, type, slug_value, thing });
}

/** Whether no thing has the slug, or only this one. */
export function is_slug_unique({ thing, ...lookup }: SlugLookup & { thing?: AuthorValue }) {
  if (!lookup.slug_value) return true;
  const id = get_thing_id_from_slug(lookup);
  return id === null || id === thing?._id();
}

export function get_thing_from_slug(lookup: SlugLookup): AuthorValue {
  const { type, slug_value, ...seen } = lookup;
  if (!type || !slug_value) return null;
  return extend(seen, () => {
    if (!ktypes.get(type).custom_type()?.exists()) return null;
    const has_slug = { key: 'Slug', constraint_type: 'equals', value: slug_value };
    const { appname, app_version } = lookup;
    const found = or_throw().db_instance(appname, app_version).find(type, [has_slug]);
    return found.get_children(0, 1)[0] ?? null;
  });
}

export function get_thing_id_from_slug(lookup: SlugLookup): string | null {
  const thing = get_thing_from_slug(lookup);
  if (thing) return thing._id();
  const sample = lookup.type ? ktypes.get(lookup.type).get_sample() : null;
  const slug = sample?.child?.('Slug').get();
  return slug && slug === lookup.slug_value ? sample._id() : null;
}
