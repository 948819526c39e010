import { CALENDAR_GROUPINGS, MIDDLES } from '@/constants/db';
import type { AuthorValue } from '@/lang/contracts/values';
import { lit_eval_value } from '@/lang/expression_utils';
import { is_custom_type, is_option_set, list_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import * as logger from '@/logger';
import { UnexpectedError } from '@/u/shared/errors';
import { json_stringify } from '@/u/shared/k_object';
import type { DB } from './db';
import { dehydrate_tree, from_json, is_json_class, rehydrate, rehydrate_tree } from './hydrate';
import type { SortSpec } from './in_memory/sorting';
import { DYNAMIC, STATIC_LIST, STATIC_OBJECT } from './values/class_names';
import * as value_registry from './values/value_registry';

export { enrich_timeout_error, is_timeout_error } from './timeout_errors';

/** Without a type, what has a position and no id is an address. */
export function _is_geographic_object(value: AuthorValue, ktype_id?: string | null): boolean {
  if (ktype_id) return ktype_id === 'geographic_address';
  return !!value?.lat && !!value.lng && !value._id;
}

/** A stored item as a value. */
export function _static_get(item: AuthorValue, db: DB, ktype_id?: string | null): AuthorValue {
  // Most are numbers and texts, which are stored as they are.
  if (ktype_id && lit_eval_value(typeof item) === ktype_id) return item;
  if (value_registry.is(item, DYNAMIC) || item instanceof Date || item?.is_db_proxy) return item;
  const type = ktype_id ? ktypes.get(ktype_id) : undefined;
  if (type?.is_range()) return type.cast(rehydrate(db, item));
  if (Array.isArray(item)) {
    const item_type = type?.inner_including_ranges()?.id() ?? ktype_id;
    const items = rehydrate_tree(db, item, item_type && list_type(item_type));
    return value_registry.create(STATIC_LIST, items, db, item_type);
  }
  if (typeof item === 'object' && item !== null) {
    if (_is_geographic_object(item, ktype_id)) return item;
    if (is_json_class(item)) return from_json(db, item);
    return value_registry.create(STATIC_OBJECT, item, db, ktype_id);
  }
  const value = rehydrate(db, item, ktype_id);
  return type ? type.cast(value) : value;
}

/** Values in stored form: things by their ids, others dehydrated. */
export function array_to_ids(ktype_id: string, values: AuthorValue[]): AuthorValue[] {
  const of_things = !!ktypes.get(ktype_id).custom_type();
  return values.map(of_things ? (value) => to_id(value, ktype_id) : dehydrate_tree);
}

function to_id(value: AuthorValue, ktype_id: string): string | null {
  if (value == null) return null;
  if (typeof value._id === 'function') return value._id();
  throw new UnexpectedError('_id isnt function', {
    ktype_id,
    object_type: typeof value,
    obj_data: json_stringify(value, null, true),
  });
}

/** The sorts that name what they sort by; distances only where they are asked for. */
export const resolve_sorts = (
  sorts: (SortSpec | null | undefined)[] | null | undefined,
  allow_object_fields?: boolean,
): SortSpec[] =>
  (sorts ?? []).filter((sort): sort is SortSpec => {
    if (!sort) return false;
    if (sort.self || sort.sort_on_id) return true;
    return !!sort.sort_field && (allow_object_fields || typeof sort.sort_field !== 'object');
  });

/** Positions are whole numbers: others become the one below. */
export function coerce_to_integer(value: number, data_to_log?: unknown): number {
  const whole = Math.floor(value);
  if (whole !== value) {
    logger.warn('consumer tried to pass non-integer value', { value, data_to_log });
  }
  return whole;
}

/** The fields by which a list of the type can be grouped. */
export const can_group_on = (ktype_id: string): string[] =>
  lookups(
    ktype_id,
    (type) => GROUPED_TYPES.has(type) || is_custom_type(type) || is_option_set(type),
  );
const GROUPED_TYPES: ReadonlySet<string> = new Set(['text', 'number', 'date', 'user']);

/** What can be done with the values of the field: each a group, or each in its interval. */
export function can_group_with(ktype_id: string, message: string): string[] {
  const type = ktypes.get(ktype_id).get_message(message).ret_ktype_id();
  if (type === 'number') return ['exact', 'bucket'];
  return type === 'date' ? ['exact', ...CALENDAR_GROUPINGS] : ['exact'];
}

/** The fields that the function works out for each group; a count needs none. */
export function can_aggregate_on(fn: string, ktype_id: string): string[] {
  if (fn === 'count') return [];
  const takes_dates = (MIDDLES as readonly string[]).includes(fn);
  return lookups(ktype_id, (type) => type === 'number' || (takes_dates && type === 'date'));
}

const lookups = (ktype_id: string, of_type: (type: string) => boolean) =>
  ktypes
    .get(ktype_id)
    .get_messages()
    .filter((message) => message.is_lookup() && of_type(message.ret_ktype_id()))
    .map((message) => message.name());

/** The address a user signed up with, else that of the first outside account that has one. */
export function email_getter(thing: AuthorValue): string | null {
  const own = thing.child('authentication.email.email').get();
  if (own) return own;
  const accounts = thing.child('authentication').raw() ?? {};
  for (const name of Object.keys(accounts)) {
    const email = accounts[name]?.email;
    if (email != null) return email;
  }
  return null;
}

/**
 * Which temporary database an app uses: the value names it outright, or as an app's name, ":" and
 * the database that this one app uses.
 */
export function get_temp_db(value: string | null | undefined, appname: string): string | undefined {
  if (!value) return undefined;
  if (!value.includes(':')) return value;
  const [owner, database] = value.split(':');
  return owner === appname ? database : undefined;
}
