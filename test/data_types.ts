/** An app for tests of data types, and a way to try their operators. */
import type { DB } from '../src/db/db.ts';
import type { AuthorValue } from '../src/lang/contracts/values.ts';
import * as ktypes from '../src/lang/ktypes.ts';
import { Locale } from '../src/lib/locale.ts';
import { or_throw } from '../src/lib.ts';
import { date_math } from '../src/u/shared/dates.ts';
import type { LibParts } from './lib.ts';
import { open_world } from './world.ts';

const texts: Record<string, AuthorValue> = {
  YES: 'Oui',
  NO: 'Non',
  DATE_FORMAT: {
    dayNames: ['dimanche', 'lundi', 'mardi', 'mercredi', 'jeudi', 'vendredi', 'samedi'],
    monthNames: ['janvier', ...Array.from({ length: 11 }, (_, index) => `mois ${index + 2}`)],
  },
};

/** A French app of the newest runtime version on a phone in Paris, an English one. */
export function install_test_lib(overrides: LibParts = {}): DB {
  open_world({
    app: { settings: { client_safe: { kestro_version: 30 } } },
    lib: {
      appname: () => 'test-app',
      app_language: () => 'fr_fr',
      kestro_version: () => 30,
      rv: () => ({ date_code: date_math }),
      current_timezone: () => 'Europe/Paris',
      get_text: (_section: string, key: string) => texts[key],
      locale: () => new Locale({ posix_code: 'fr_fr' }),
      browser_locale: () => new Locale({ ietf_code: 'en-US' }),
      ...overrides,
    },
  });
  return or_throw().db_instance();
}

/** An operator, the value before it, what it is given, and the result. */
export type OperatorCase = [string, AuthorValue, AuthorValue, AuthorValue];

/**
 * Applies an operator as the evaluator does. What it is given is its argument or, when it has
 * properties, a record of these, in which `arg` is its argument.
 */
export function operate(
  ktype_id: string,
  operator: string,
  value: AuthorValue,
  given?: AuthorValue,
): AuthorValue {
  const message = ktypes.get(ktype_id).get_message(operator);
  if (message.is_not_found()) throw new Error(`${ktype_id} has no operator ${operator}`);
  const fields = Object.entries(message.field_names());
  const defaults = Object.fromEntries(fields.map(([name, field]) => [name, field.default]));
  const { arg, ...properties } = fields.length ? (given ?? {}) : { arg: given };
  const result = message.evaluate(value, arg, { ...defaults, ...properties });
  return typeof result?.all === 'function' ? result.all() : result;
}
