/*
 * Turns the evaluated sort properties of a search or a list into sort specs, the main one first
 * and the additional ones after it. Each record goes through the same steps: its field name is
 * resolved, its direction is cast to a boolean, and the pair is then adjusted for places, unusable
 * fields and sorts without order. A field that can't be used becomes a null sort_field, but a
 * dynamic name that can't be resolved throws an error for the owner. The field check and the
 * lookup of a constraint's key are exported as well, and rest on the same type registry.
 */
import {
  ADVANCED_SEARCH_CONSTRAINT,
  ALL_DB_FIELDS,
  DYNAMIC_SORTING_FIELD,
  RANDOM_SORTING,
  UNIQUE_ID,
  UNSORTED,
} from '@/constants/special_keys';
import type { SortSpec } from '@/db/in_memory/sorting';
import { ensure_valid_location } from '@/geolocation/k_location';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import { get_special_fields } from '@/lang/types/special_types';
import * as logger from '@/logger';
import { OwnerError } from '@/u/shared/errors';

/** How a definition sorts, its properties evaluated. */
interface SortRecord {
  sort_field?: string | null;
  /** The words by which the author knows the field, where it is chosen at run time. */
  dynamic_sort_field?: string | null;
  /**
   * The place from which distances are measured; it counts only where the field is a geographic
   * address.
   */
  geo_reference?: AuthorValue;
  descending?: AuthorValue;
}
interface SortProperties extends SortRecord {
  type_to_find?: string | null;
  additional_sort_fields?: Record<string, SortRecord | null> | SortRecord[] | null;
}

/**
 * Typed as unknown so that `includes` accepts a sort field that may be null or missing.
 */
const WITHOUT_ORDER: readonly unknown[] = [RANDOM_SORTING, UNSORTED];

/** The types by which a list can be sorted. */
export const _get_sortable_ktypes = (with_geographic = false): string[] => [
  'boolean',
  'text',
  'number',
  'date',
  'dateinterval',
  'file',
  'image',
  ...(with_geographic ? ['geographic_address'] : []),
];

/**
 * The sorts of a search, or of a list. Searches use the fields of the searched type by their own
 * names (`use_type_fields`), lists the operators of their items.
 */
export function get_sorts_list(properties: SortProperties, use_type_fields = false): SortSpec[] {
  const type = known_type(properties.type_to_find);
  const sort = (record: SortRecord) => sort_spec(record, type, use_type_fields);
  const first = sort(properties);
  // Further sorts mean nothing under a random or absent order, and without a type their fields
  // couldn't be checked.
  if (!type || WITHOUT_ORDER.includes(properties.sort_field)) return [first];
  const others = Object.values(properties.additional_sort_fields ?? {});
  // Object.values takes both shapes, an array or a record with numbers for keys, and gives such
  // keys in ascending order. Emptied slots are null and drop out: { 0: a, 1: null } adds one sort.
  return [first, ...others.filter((record) => record !== null).map(sort)];
}

function known_type(ktype_id: string | null | undefined): KtypeObject | undefined {
  // The registry answers with a missing type instead of undefined; turning it into undefined lets
  // the callers use plain checks.
  const type = ktypes.get(ktype_id);
  return type.is_missing() ? undefined : type;
}

function sort_spec(
  record: SortRecord,
  type: KtypeObject | undefined,
  use_type_fields: boolean,
): SortSpec {
  const sort_field = get_actual_sort_field(record, type, use_type_fields);
  // The cast settles loose values: 'no' becomes false, and a direction that was not given stays
  // null.
  const descending = ktypes.get('boolean').cast(record.descending);
  // With no type there are no fields to compare with, so the name passes through unchecked.
  if (!type) return { sort_field, descending };
  // Places have no order of their own, so they sort by distance from geo_reference. Without a
  // valid reference the field becomes null while the direction is kept. This must come before the
  // general check, which would return the bare name.
  if (sort_field && is_place(type, sort_field)) {
    const { geo_reference } = record;
    const is_known = ensure_valid_location(geo_reference, true);
    return {
      sort_field: is_known ? { location_field: sort_field, geo_reference } : null,
      descending,
    };
  }
  if (sort_field && !is_field_okay(sort_field, type.id())) {
    return { sort_field: null, descending: null };
  }
  // A direction makes sense only beside a field that has an order: random sorting with descending
  // true comes out with descending null.
  const has_direction = sort_field && !WITHOUT_ORDER.includes(sort_field);
  return { sort_field, descending: has_direction ? descending : null };
}

const is_place = (type: KtypeObject, name: string): boolean =>
  fields_of(type).some((field) => field.name() === name && field.ktype() === 'geographic_address');

const fields_of = (type: KtypeObject): AuthorValue[] => type.custom_type()?.fields() ?? [];

/** The name under which the field is stored. */
function get_actual_sort_field(
  { sort_field, dynamic_sort_field }: SortRecord,
  type: KtypeObject | undefined,
  use_type_fields: boolean,
): string | null {
  // Only the dynamic key needs a lookup; any other name is already the stored one.
  if (sort_field !== DYNAMIC_SORTING_FIELD) return sort_field ?? null;
  if (!dynamic_sort_field || !type) return null;
  const wanted = dynamic_sort_field.toLowerCase();
  const candidates = use_type_fields ? type_fields(type) : operators(type);
  // The operators of a list call this field "creation date", so the words used for searches are
  // translated before comparing. Both sides are in lower case: "pages" finds the display "Pages"
  // and yields the name pages_number.
  const sought = !use_type_fields && wanted === 'created date' ? 'creation date' : wanted;
  const found = candidates.find(({ display }) => display?.toLowerCase() === sought);
  if (!found) {
    throw new OwnerError('Dynamic sort field not recognized', {
      display: `The dynamic sort field ${dynamic_sort_field} is not recognized as a field on the type ${type.display()}`,
    });
  }
  // Geographic addresses are accepted for searches alone, since the same flag widens the sortable
  // types.
  if (_get_sortable_ktypes(use_type_fields).includes(found.ktype_id)) return found.name;
  throw new OwnerError(
    `The dynamic sort field ${dynamic_sort_field} on the type ${type.display()} cannot be used for sorting`,
  );
}

interface Candidate {
  display: string | null | undefined;
  name: string;
  ktype_id: string;
}

/**
 * Deleted fields can't be chosen by their words any more. The three built-in fields are stored
 * under the very words that are displayed.
 */
const type_fields = (type: KtypeObject): Candidate[] => [
  ...fields_of(type)
    .filter((field) => !field.deleted())
    .map((field) => ({ display: field.display(), name: field.name(), ktype_id: field.ktype() })),
  ...[
    ['Created Date', 'date'],
    ['Modified Date', 'date'],
    ['Slug', 'text'],
  ].map(([name = '', ktype_id = '']) => ({ display: name, name, ktype_id })),
];

/**
 * A message that needs an argument is left out, as a sort has none to give it.
 */
const operators = (type: KtypeObject): Candidate[] =>
  type
    .get_messages()
    .filter((message) => !message.arg_ktype())
    .map((message) => ({
      display: message.description(undefined, true),
      name: message.name(),
      ktype_id: message.ret_ktype_id(),
    }));

const ANY_THING: readonly string[] = [ALL_DB_FIELDS, UNIQUE_ID];

/** Whether things of the type can be searched and sorted by the field. */
export function is_field_okay(name: string, ktype_id: string): boolean {
  // These keys name no field, so they pass before the type is looked up.
  if (WITHOUT_ORDER.includes(name)) return true;
  const type = ktypes.get(ktype_id);
  const options = type.option_set();
  // Option sets are settled here, before the keys that suit other types: only 'display' and their
  // own attributes count.
  if (options) return name === 'display' || has(options.attributes(), name);
  if (ANY_THING.includes(name)) return true;
  const custom = type.custom_type();
  if (custom && (has(custom.fields(), name) || has(get_special_fields(custom), name))) return true;
  if (ktype_id.startsWith('api') && !type.get_message(name).is_not_found()) return true;
  // An aggregate accepts whatever name gets this far, without a warning.
  if (type.is_aggregate()) return true;
  logger.warn('bad field name in search', { field_name: name, ktype_id });
  return false;
}

const has = (named: { name(): string }[], name: string) => named.some((one) => one.name() === name);

/** The type behind a constraint's key, and that of its items where it is a list. */
export function get_key_value(
  key: string,
  ktype_id?: string | null,
): { key_value?: string | KtypeObject; key_value_delisted?: KtypeObject } {
  // Such keys stand for themselves and have no type to look up, so the key itself is returned. For
  // 'email' this holds on users only; on other types it is looked up like an ordinary field.
  if (OF_THEIR_OWN.includes(key) || (key === 'email' && ktype_id === 'user')) {
    return { key_value: key };
  }
  const message = ktype_id && key ? ktypes.get(ktype_id).get_message(key) : undefined;
  if (!message || message.is_not_found()) return {};
  const type = message.ret_ktype();
  // For a list of texts, key_value is the list type and key_value_delisted is text; for a plain
  // text both are the same type.
  return { key_value: type, key_value_delisted: type.inner() ?? type };
}
const OF_THEIR_OWN = [...ANY_THING, ADVANCED_SEARCH_CONSTRAINT, 'StripeCustomerID'];
