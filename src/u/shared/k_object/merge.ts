import type { AuthorValue } from '@/lang/contracts/values';
import { UnexpectedError } from '@/u/shared/errors';
import { is_record } from './kinds';
import { set_own } from './members';

type Dynamic = Record<string, AuthorValue>;
type Given<S> = [NonNullable<S>] extends [never] ? unknown : NonNullable<S>;

/**
 * Copies the members of up to four sources onto the target and returns it. Later sources win; null
 * is copied and absent is not; nested values are shared.
 */
export function extend<T extends object, A, B, C, D>(
  target: T,
  s1?: A,
  s2?: B,
  s3?: C,
  s4?: D,
  s5?: unknown,
): T & Given<A> & Given<B> & Given<C> & Given<D> {
  if (s5 != null) {
    console.log(s5);
    throw new UnexpectedError('k_object.extend using more than 4 args!!!!');
  }
  copy_members(target, s1);
  copy_members(target, s2);
  copy_members(target, s3);
  copy_members(target, s4);
  return target as T & Given<A> & Given<B> & Given<C> & Given<D>;
}

/*
 * The loops below count their way through the keys: every screen runs through them, and the phone's
 * engine takes twice as long to iterate.
 */

function copy_members(target: Dynamic, source: AuthorValue): void {
  if (source == null) return;
  const keys = Object.keys(source);
  for (let at = 0; at < keys.length; at++) {
    const key = keys[at] as string;
    const value = source[key];
    if (value !== undefined) set_own(target, key, value);
  }
}

/**
 * Merges the sources into the destination, all the way down, and returns it. Records and lists that
 * the destination holds are filled in; nothing of a source is shared. Only data is copied: an
 * object without members, such as a date, arrives as an empty record.
 */
export function deep_copy<T extends object>(
  destination: T,
  ...sources: unknown[]
): T & AuthorValue {
  if (destination == null) {
    throw new UnexpectedError('Trying to dc onto mising value', { dest: destination });
  }
  for (const source of sources) merge(destination, source);
  return destination;
}

function merge(destination: Dynamic, source: AuthorValue): void {
  if (Array.isArray(destination) && !Array.isArray(source)) {
    throw new UnexpectedError('can only extend an array with another array');
  }
  if (source == null) return;
  const keys = Object.keys(source);
  for (let at = 0; at < keys.length; at++) {
    const key = keys[at] as string;
    const value = source[key];
    // Own members only: "constructor" would otherwise find, and fill in, the class itself.
    const held = is_record(value) && Object.hasOwn(destination, key) && destination[key];
    if (is_record(held)) merge(held, value);
    else if (value !== undefined) set_own(destination, key, copy(value));
  }
}

function copy(value: AuthorValue): AuthorValue {
  if (!is_record(value)) return value;
  const made: AuthorValue = Array.isArray(value) ? [] : {};
  const keys = Object.keys(value);
  for (let at = 0; at < keys.length; at++) {
    const key = keys[at] as string;
    const member = value[key];
    if (member !== undefined) set_own(made, key, copy(member));
  }
  return made;
}
