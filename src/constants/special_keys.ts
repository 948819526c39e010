/** Keys that may stand where the name of a field is expected. */

/** Any field: tests the JSON text of the whole thing. */
export const ALL_DB_FIELDS = '_all';
/** An expression that is evaluated for each item. */
export const ADVANCED_SEARCH_CONSTRAINT = '_advanced_search_constraint';
export const UNIQUE_ID = '_id';
/** A sort field chosen at run time. */
export const DYNAMIC_SORTING_FIELD = '_dynamic_sort_field';
export const RANDOM_SORTING = '_random_sorting';
export const UNSORTED = '_unsorted';

/** Besides the fields of its data type, what an input may write to by itself. */
export const CUSTOM_FIELDS_VALUES: readonly string[] = [
  'email',
  'StripeCustomerID',
  'email_confirmed',
  'password',
  ALL_DB_FIELDS,
  UNIQUE_ID,
  DYNAMIC_SORTING_FIELD,
  RANDOM_SORTING,
];
