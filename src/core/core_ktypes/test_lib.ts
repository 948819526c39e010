import { DB } from '@/db/db';
import { register_values } from '@/db/values/register_values';
import { get } from '@/lang/ktypes';
import type { AuthorValue } from '@/lang/types';
import { type LibObject, set_global_lib } from '@/lib';
import { Locale } from '@/lib/locale';
import { date_math } from '@/u/shared/dates';
import '.';

const texts: Record<string, AuthorValue> = {
  YES: 'Oui',
  NO: 'Non',
  DATE_FORMAT: {
    dayNames: ['dimanche', 'lundi', 'mardi', 'mercredi', 'jeudi', 'vendredi', 'samedi'],
    monthNames: ['janvier', ...Array.from({ length: 11 }, (_, index) => `mois ${index + 2}`)],
  },
};

/** For tests: a French app of the newest runtime version on a phone in Paris, an English one. */
export function install_test_lib(overrides: Record<string, unknown> = {}): DB {
  const db = new DB();
  register_values();
  set_global_lib({
    appname: () => 'test-app',
    app_language: () => 'fr_fr',
    app: () => ({
      get_public_setting: (name: string) => (name === 'kestro_version' ? 30 : undefined),
      has_feature_enabled: () => false,
    }),
    kestro_version: () => 30,
    rv: () => ({ date_code: date_math }),
    current_timezone: () => 'Europe/Paris',
    get_text: (_section: string, key: string) => texts[key],
    locale: () => new Locale({ posix_code: 'fr_fr' }),
    browser_locale: () => new Locale({ ietf_code: 'en-US' }),
    db_instance: () => db,
    ...overrides,
  } as unknown as LibObject);
  return db;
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
  const message = get(ktype_id).get_message(operator);
  if (message.is_not_found()) throw new Error(`${ktype_id} has no operator ${operator}`);
  const fields = Object.entries(message.field_names());
  const defaults = Object.fromEntries(fields.map(([name, field]) => [name, field.default]));
  const { arg, ...properties } = fields.length ? (given ?? {}) : { arg: given };
  const result = message.evaluate(value, arg, { ...defaults, ...properties });
  return typeof result?.all === 'function' ? result.all() : result;
}
