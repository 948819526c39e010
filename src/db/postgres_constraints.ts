/*
 * Turns a comparison of a column with a value into a small node that describes a database
 * condition. Callers find a builder by constraint type in the map at the end; a typical one first
 * settles what an absent value means, then checks types, then converts the value and wraps it with
 * `test`. That order matters, since an absent value gets its answer even on a column whose type
 * would be refused. Text and e-mail builders also read the app's language or sign-in providers at
 * each call, so the global library has to be set by then.
 */
import { ensure_valid_location } from '@/geolocation/k_location';
import type { AuthorValue } from '@/lang/contracts/values';
import { is_list } from '@/lang/ktype_ids';
import { or_throw } from '@/lib';
import { OwnerError } from '@/u/shared/errors';
import { own } from '@/u/shared/k_object';
import { dehydrate_tree } from './hydrate';

/*
 * Comparisons as conditions on the columns of the server's database. The operators of the data types
 * carry these functions for the server; a phone calls none of them.
 */

export type ServerConstraint =
  /** A test of a column. */
  | { t: 'C'; c: string; n: string; v?: AuthorValue }
  /** Two columns compared. */
  | { t: 'F'; n: string; a: { col1: string; col2: string } }
  /** One of them has to hold. */
  | { t: 'O'; a: ServerConstraint[] };

/** Null sets no condition; with false, no row passes. */
type Answer = ServerConstraint | null | false;

/** The third argument holds options, the fourth is the id of the column's type. */
type Builder<Result = Answer> = ((
  column: string,
  value?: AuthorValue,
  options?: { no_language?: boolean } | null,
  ktype_id?: string | null,
) => Result) & { no_field_required?: true };

/**
 * Without a value the node has no `v` key at all, as for `is_empty`; null would be kept as a
 * value.
 */
const test = (c: string, n: string, v?: AuthorValue): ServerConstraint =>
  v === undefined ? { t: 'C', c, n } : { t: 'C', c, n, v };

/**
 * Zero and false are values: "greater than 0" and "equals false" stay real conditions.
 */
const is_absent = (value: unknown) =>
  value == null || value === '' || (Array.isArray(value) && !value.length);

/** Things are named by their ids where ids are compared, else by references. */
function special_dehydrate(column: string, value: AuthorValue): AuthorValue {
  // Lists under `_id` are converted item by item, so things and plain ids may be mixed; whatever
  // has no `_id` method goes through unchanged.
  if (column !== '_id') return dehydrate_tree(value);
  if (Array.isArray(value)) return value.map((item) => special_dehydrate(column, item));
  return typeof value?._id === 'function' ? value._id() : value;
}

/**
 * Takes an array, or anything with an `all` method that yields one. A single value such as 5 has
 * neither and gives an empty list. Nulls are dropped, so [null] counts as empty too.
 */
const to_array = (value: AuthorValue): AuthorValue[] =>
  (Array.isArray(value) ? value : (value?.all?.() ?? [])).filter((item: unknown) => item != null);

// Equality and emptiness

export const is_empty: Builder = (column) => test(column, 'is_empty');
export const is_not_empty: Builder = (column) => test(column, 'is_not_empty');
/**
 * In SQL a comparison with null is never true, so equality with an absent value becomes a test for
 * emptiness.
 */
export const equals: Builder = (column, value) =>
  is_absent(value) ? is_empty(column) : test(column, 'equals', special_dehydrate(column, value));
export const not_equals: Builder = (column, value) =>
  is_absent(value)
    ? is_not_empty(column)
    : test(column, 'not_equals', special_dehydrate(column, value));
export const is_true: Builder = (column) => test(column, 'equals', true);
export const is_false: Builder = (column) => test(column, 'equals', false);
/**
 * Asks for "other than true", which is a different condition from the "equals false" of `is_false`
 * where a column holds neither.
 */
export const not_true: Builder = (column) => not_equals(column, true);

/**
 * The second argument, a value for the other builders, is a column name here. It goes into the
 * node as it is, with no check for absence or type.
 */
const relation =
  (name: string) =>
  (col1: string, col2: string): ServerConstraint => ({ t: 'F', n: name, a: { col1, col2 } });
export const equals_both = relation('equals_both');
export const not_equals_both = relation('not_equals_both');
export const contains_both = relation('contains_both');
export const not_contains_both = relation('not_contains_both');

// Lists

function ensure_list_type(column_type: string | null | undefined, constraint_name: string): void {
  // The check applies where the caller passes a column type; without one the constraint goes
  // through.
  if (!column_type || is_list(column_type)) return;
  throw new OwnerError('Contains constraint on non-array', {
    display: `Cannot write a ${constraint_name} constraint on column of type ${column_type}`,
    column_type,
    constraint_name,
  });
}

function ensure_not_list(column_type: string | null | undefined, constraint_name: string): void {
  if (!column_type || !is_list(column_type)) return;
  throw new OwnerError('Operand should not be a list', {
    display: `Cannot write an "${constraint_name}" constraint on list column of type ${column_type}`,
    column_type,
    constraint_name,
  });
}

/**
 * No list holds an absent value, so no row passes; the negated form below excludes nothing and
 * sets no condition.
 */
export const contains: Builder = (column, value, _options, ktype_id) => {
  if (is_absent(value)) return false;
  ensure_list_type(ktype_id, 'contains');
  return test(column, 'contains', special_dehydrate(column, value));
};
export const not_contains: Builder = (column, value, _options, ktype_id) => {
  if (is_absent(value)) return null;
  ensure_list_type(ktype_id, 'not contains');
  return test(column, 'not_contains', special_dehydrate(column, value));
};
/**
 * Nulls go before the test for emptiness: [null, thing] on `_id` becomes ['a'], while [null] lets
 * no row pass.
 */
export const in_array: Builder = (column, value, _options, ktype_id) => {
  const items = to_array(value);
  if (!items.length) return false;
  ensure_not_list(ktype_id, 'in');
  return test(column, 'in', special_dehydrate(column, items));
};
/**
 * With nothing to exclude there is no condition. Dropping nulls matters here as well, since in SQL
 * a null among the items of NOT IN keeps all rows from passing.
 */
export const not_in: Builder = (column, value, _options, ktype_id) => {
  const items = to_array(value);
  if (!items.length) return null;
  ensure_not_list(ktype_id, 'not_in');
  return test(column, 'not_in', special_dehydrate(column, items));
};

// Order and ranges

/** The value is sent as it is. */
const plain =
  (name: string, without_value: null | false): Builder =>
  (column, value) =>
    is_absent(value) ? without_value : test(column, name, value);

/**
 * A missing bound leaves that side open, so these four drop the condition. Zero is a bound.
 */
export const greater_than = plain('greater_than', null);
export const gte = plain('gte', null);
export const less_than = plain('less_than', null);
export const lte = plain('lte', null);
/**
 * Range tests without a value let no row pass, unlike the bounds above.
 */
export const range_contains = plain('range_contains', false);
export const range_contained_by = plain('range_contained_by', false);
export const range_overlaps = plain('range_overlaps', false);
export const range_greater_than = plain('range_greater_than', false);
export const range_less_than = plain('range_less_than', false);

// Texts

/** By the app's language. */
export const TEXT_SEARCH_LANGUAGES: Readonly<Record<string, string>> = {
  da_dk: 'danish',
  nl_nl: 'dutch',
  en_us: 'english',
  fi_fi: 'finnish',
  fr_fr: 'french',
  de_de: 'german',
  hu_hu: 'hungarian',
  it_it: 'italian',
  no_no: 'norwegian',
  pt_br: 'portuguese',
  ro_ro: 'romanian',
  ru_ru: 'russian',
  es_es: 'spanish',
  sv_se: 'swedish',
  tr_tr: 'turkish',
};

/**
 * Accepts a code from the table, as 'fr_fr' for 'french', or one of its names as it is. Anything
 * else falls back to 'simple', the PostgreSQL configuration that does no stemming.
 */
export function get_postgres_language(): string {
  const language = or_throw().app_language();
  const known = own(TEXT_SEARCH_LANGUAGES, language);
  if (known) return known;
  return Object.values(TEXT_SEARCH_LANGUAGES).includes(language) ? language : 'simple';
}

/**
 * Callers deal with absent values first, so null and empty text don't get here; a number such as 5
 * throws.
 */
function ensure_text(value: unknown, constraint_name: string): void {
  const value_type = typeof value;
  if (value_type === 'string') return;
  throw new OwnerError('Constraint value should be a text or null type', {
    display: `Cannot write value type "${value_type}" for constraint "${constraint_name}"`,
    constraint_name,
    value_type,
  });
}

/**
 * An empty search text filters nothing, in the negated form too.
 */
const with_piece =
  (name: string): Builder =>
  (column, value) => {
    if (is_absent(value)) return null;
    ensure_text(value, name);
    return test(column, name, value);
  };
export const text_contains_string = with_piece('contains_string');
export const not_text_contains_string = with_piece('not_contains_string');

/**
 * Here `v` is an object with language and query. `text_contains` shares the node name 'contains'
 * with the list test above, whose `v` is the bare value, so the shape of `v` tells them apart.
 */
const with_words =
  (name: string): Builder =>
  (column, query, options) =>
    is_absent(query)
      ? null
      : test(column, name, {
          language: options?.no_language ? 'simple' : get_postgres_language(),
          query,
        });
export const text_contains = with_words('contains');
export const not_text_contains = with_words('not_contains');
export const prefix_search = with_words('prefix');
export const contains_all_fields: Builder = (_column, value, options) =>
  text_contains('_all', value, options);
// Marks a builder that ignores its column argument, so that it can be used without a field.
contains_all_fields.no_field_required = true;

// E-mail addresses: that of the user's own account, and those of the outside accounts

const of_emails = (build: Builder): Builder => {
  const builder: Builder = (_column, value) => {
    // Past this line the address is a non-empty text, for which the three wrapped builders return
    // a node, not null or false. The cast below rests on that; a new builder passed in has to keep
    // to it.
    if (typeof value !== 'string' || !value) return false;
    const accounts = ['email', ...or_throw().app().get_oauth_providers()];
    const tests = accounts.map((account) =>
      build(`authentication.${account}.email`, value.toLowerCase()),
    );
    return { t: 'O', a: tests as ServerConstraint[] };
  };
  builder.no_field_required = true;
  return builder;
};
export const email_equals = of_emails(equals);
export const email_prefix_search = of_emails(prefix_search);
export const email_contains_string = of_emails(text_contains_string);

// Places

export const DISTANCE_UNITS_IN_METERS: Readonly<Record<string, number>> = {
  miles: 1609.344,
  kms: 1000,
  km: 1000,
};

export const geographic_search: Builder = (column, value) => {
  const { origin_address, range, unit } = value ?? {};
  const origin = origin_address && ensure_valid_location(origin_address);
  // Without an origin there is nothing to measure from, so the search is not narrowed.
  if (!origin) return null;
  // An unknown unit counts as miles, like a missing one. A missing range counts as 1 while 0 stays
  // 0: range 5 with 'km' gives 5000 meters.
  const factor = own(DISTANCE_UNITS_IN_METERS, unit ?? 'miles') ?? DISTANCE_UNITS_IN_METERS.miles;
  const meters = (factor as number) * (range ?? 1);
  return test(column, 'within', { lon: origin.lng, lat: origin.lat, meters });
};

/** By the type of a search constraint. */
export const all_postgres_constraints: ReadonlyMap<string, Builder> = new Map(
  Object.entries<Builder>({
    equals,
    equals_both,
    not_equals_both,
    empty: is_empty,
    is_empty,
    is_not_empty,
    'not empty': is_not_empty,
    is_true,
    is_false,
    contains,
    contains_both,
    gte,
    lte,
    contains_all_fields,
    prefix_search,
    match_phrase_prefix: prefix_search,
    geographic_search,
    email_prefix_search,
    email_equals,
    email_contains_string,
    range_contains,
    range_contains_point: range_contains,
    range_contained_by,
    range_overlaps,
    range_greater_than,
    range_greater_than_point: range_greater_than,
    range_less_than,
    range_less_than_point: range_less_than,
    in: in_array,
    'not in': not_in,
    'not equal': not_equals,
    'not true': not_true,
    'not contains': not_contains,
    'greater than': greater_than,
    'less than': less_than,
    'text contains string': text_contains_string,
    'not text contains string': not_text_contains_string,
    'text contains': text_contains,
    'not text contains': not_text_contains,
  }),
);
