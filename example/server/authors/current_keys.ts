import { is_plain_record } from '../../../src/u/shared/k_object/kinds.ts';
import { is_secret } from '../../app/public_apis.ts';
import type { Definition, Settings } from '../../app/ship.ts';
import type { Stored } from '../../app/stored_forms.ts';

type Takes = (part: Stored, name: string) => boolean;

/** What the words of an address or a body leave open is filled in by the version that has them. */
const what_is_open = (text: string) => (text.match(/\[[^\]]*\]|<[^>]*>/g) ?? []).join();

/** Where an address leads is the version's own matter, but a key may stand behind it. */
const is_same_place = (older: string, newer: string) =>
  !/^\w*:?\/\//.test(older) || older.split('?')[0] === newer.split('?')[0];

function renewed(older: unknown, newer: unknown, takes: Takes): unknown {
  if (!is_plain_record(older) || !is_plain_record(newer)) return older;
  return Object.fromEntries(
    Object.entries(older).map(([name, own]) => {
      const other = newer[name];
      // An emptied key stands elsewhere now, where the older version doesn't look for it.
      if (typeof own !== 'string' || typeof other !== 'string' || !other) {
        return [name, renewed(own, other, takes)];
      }
      const is_for_both =
        takes(older, name) &&
        what_is_open(own) === what_is_open(other) &&
        is_same_place(own, other);
      return [name, is_for_both ? other : own];
    }),
  );
}

/**
 * The settings of an older version of the app with the keys that the newest has: who has a key changed often
 * has the old one ended, and phones go on with the older version for a while.
 */
export function with_current_keys(older: Definition, newest: Definition): Settings | undefined {
  const [own, current] = [older.settings, newest.settings];
  if (!own || !current) return own;
  const secure = renewed(own.secure, current.secure, (_, name) => name !== 'body') as Stored;
  const client_safe = renewed(own.client_safe, current.client_safe, is_secret) as Stored;
  return {
    ...own,
    ...(own.client_safe && { client_safe }),
    ...((own.secure || current.secure) && { secure: { ...current.secure, ...secure } }),
  };
}
