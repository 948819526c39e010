/*
 * Answers questions about the form and content of values, many of them of unknown type. Most
 * checks refuse what is not a text, while those on a leading digit or vowel convert it first, with
 * null as an empty text. The patterns carry no global flag, so no call leaves a position behind
 * for the next.
 */
import * as logger from '@/logger';
import { cast_to_string } from './edits';

/**
 * Knows small letters only, so the caller lowers the text first. Both ends are anchored, which
 * refuses a list of addresses.
 */
const email =
  /^(?:[^<>()[\]\\.,;:\s@"]+(?:\.[^<>()[\]\\.,;:\s@"]+)*|".+")@(?:\[\d{1,3}\.\d{1,3}\.\d{1,3}\.\d{1,3}\]|(?:[a-z\d-]+\.)+[a-z]{2,})$/;

export function is_email(value: unknown): boolean {
  return typeof value === 'string' && email.test(value.toLowerCase());
}

const url = /^\s*([a-z][a-z\d+.-]*:)(?:\/\/(?:[^\s/?#@]*@)?(\[[\da-f:.]+\]|[^\s/?#@:[\]]+))?/i;

/**
 * Whether the text has a scheme and a host. Schemes are compared with their colon ("https:"); an
 * address that begins with "//" has the scheme "//".
 */
export function is_url(value: unknown, allowed_schemes?: string[]): boolean {
  if (typeof value !== 'string') return false;
  const relative = value.startsWith('//');
  // The borrowed "http:" lets one pattern read both forms; the scheme check below still sees "//".
  const [, scheme, host] = url.exec(relative ? `http:${value}` : value) ?? [];
  if (!scheme || !host) return false;
  return !allowed_schemes || allowed_schemes.includes(relative ? '//' : scheme.toLowerCase());
}

export const is_url_safe = (text: string): boolean => /^[a-z\d-]*$/.test(text);

export function starts_with(text: unknown, prefix: unknown): boolean {
  return typeof text === 'string' && typeof prefix === 'string' && text.startsWith(prefix);
}

export function ends_with(text: unknown, suffix: string): boolean {
  return typeof text === 'string' && text.endsWith(suffix);
}

export const starts_with_number = (value: unknown): boolean => /^\d/.test(cast_to_string(value));

export const starts_with_vowel = (value: unknown): boolean =>
  /^[aeiou]/i.test(cast_to_string(value));

export function string_contains(value: unknown, part: string): boolean {
  if (typeof value === 'string') return value.includes(part);
  if (typeof (value as { indexOf?: unknown } | null | undefined)?.indexOf === 'function') {
    // Lists land here too; they are logged, not searched.
    logger.info('string contains called incorrectly on something vaguely like a string', {
      str: value,
    });
  }
  return false;
}

export const safe_contains = string_contains;

/** Where the part begins, whatever the case of the letters, or -1. */
export function text_contains(text: string | null | undefined, part?: string | null): number {
  return text == null ? -1 : text.toLowerCase().indexOf((part ?? '').toLowerCase());
}
