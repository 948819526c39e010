/*
 * The order of stored values, the same on the phone and on the app's server. The server runs this
 * file in plain Node: it may import nothing but others of that kind.
 */
import { numberify } from '../search_constraint_defs.ts';

type Order<T> = (a: T, b: T) => number;

/** Made when texts are first compared: it takes its time, and lists by date or number need none. */
let collate: Order<string> | undefined;

function english(a: string, b: string): number {
  collate ??=
    typeof Intl === 'object'
      ? new Intl.Collator('en-US').compare
      : (a, b) => a.localeCompare(b, 'en-US');
  return collate(a, b);
}

const passed_over = /[ &'.-]/g;
const plain = /^[a-z0-9]*$/i;

/** O'Neil stands beside ONeil: the marks in a text decide only between texts that are else equal. */
export const locale_compare = (a: string, b: string): number =>
  compare_keys(sort_key(a), sort_key(b));

/** Records and lists have no order. With missing values they end a list in both directions. */
const rank = { boolean: 0, number: 1, text: 2, record: 3, missing: 4 };

/** What a value is compared by. Who compares a value often takes its key once. */
export interface SortKey {
  rank: number;
  value: number | string;
  /** A text without the marks that are passed over. */
  bare: string;
  /**
   * The same in small letters, if it has none but a to z and digits. Those stand in the order of their
   * characters. To ask a collator takes a phone longer than all else in a sort.
   */
  letters?: string;
}
const record: SortKey = { rank: rank.record, value: 0, bare: '' };
const missing: SortKey = { rank: rank.missing, value: 0, bare: '' };

function text_key(value: string): SortKey {
  const bare = value.replace(passed_over, '');
  const letters = plain.test(bare) ? bare.toLowerCase() : undefined;
  return { rank: rank.text, value, bare, letters };
}

export function sort_key(stored: unknown): SortKey {
  const value = numberify(stored);
  switch (typeof value) {
    case 'string':
      return text_key(value);
    case 'number':
      return Number.isNaN(value) ? missing : { rank: rank.number, value, bare: '' };
    case 'boolean':
      return { rank: rank.boolean, value: Number(value), bare: '' };
    case 'object':
      return value === null ? missing : record;
    default:
      return missing;
  }
}

export function compare_keys(a: SortKey, b: SortKey, descending?: boolean): number {
  const direction = descending ? -1 : 1;
  if (a.rank !== b.rank) {
    const one_ends_the_list = Math.max(a.rank, b.rank) >= rank.record;
    return (a.rank - b.rank) * (one_ends_the_list ? 1 : direction);
  }
  if (a.value === b.value) return 0;
  const order =
    a.rank === rank.text ? compare_texts(a, b) : (a.value as number) - (b.value as number);
  return order * direction;
}

function compare_texts(a: SortKey, b: SortKey): number {
  const are_plain = a.letters !== undefined && b.letters !== undefined;
  if (are_plain && a.letters !== b.letters) return (a.letters ?? '') < (b.letters ?? '') ? -1 : 1;
  return english(a.bare, b.bare) || english(a.value as string, b.value as string);
}

/** Null and absent are the same missing value, and last in both directions. */
export const compare_values = (a: unknown, b: unknown, descending?: boolean): number =>
  compare_keys(sort_key(a), sort_key(b), descending);

/** Where two items have equal values, the next comparer decides. */
export const make_sort_comparer =
  <T>(extract: (item: T) => unknown, descending: boolean | undefined, next: Order<T>): Order<T> =>
  (a, b) =>
    compare_values(extract(a), extract(b), descending) || next(a, b);

export interface Sorting<T> {
  extract: (item: T) => unknown;
  descending?: boolean;
}

/** An item with what it is compared by. */
export interface SortRow<T> {
  item: T;
  keys: SortKey[];
}
/** Takes each value of the item once. */
export const sort_row = <T>(item: T, sortings: Sorting<T>[]): SortRow<T> => ({
  item,
  keys: sortings.map(({ extract }) => sort_key(extract(item))),
});

export const row_order =
  <T>(sortings: Sorting<T>[]): Order<SortRow<T>> =>
  (a, b) => {
    for (let index = 0; index < sortings.length; index++) {
      const { descending } = sortings[index] as Sorting<T>;
      const order = compare_keys(a.keys[index] as SortKey, b.keys[index] as SortKey, descending);
      if (order) return order;
    }
    return 0;
  };

/** Sorts in place. What is equal under every sorting keeps its order. */
export function sort_by<T>(items: T[], sortings: Sorting<T>[]): T[] {
  const rows = items.map((item) => sort_row(item, sortings)).sort(row_order(sortings));
  for (const [index, { item }] of rows.entries()) items[index] = item;
  return items;
}
