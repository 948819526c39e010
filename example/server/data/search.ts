import { hash } from 'node:crypto';
import ngeohash from 'ngeohash';
import {
  row_order,
  type Sorting,
  type SortRow,
  sort_row,
} from '../../../src/db/in_memory/value_order.ts';
import {
  all_search_constraints,
  type ConstraintTest,
  distance,
  EMAIL_CONSTRAINTS,
} from '../../../src/db/search_constraint_defs.ts';
import { referred_id } from '../references.ts';
import type { Work } from '../turns.ts';
import type { Fields, Thing } from './store.ts';

export interface Constraint {
  key?: string;
  constraint_type?: string;
  value?: unknown;
  opts?: Constraint[];
}

export interface Sort {
  /** A field; for a sort by distance, the field of the place and the point to start from. */
  sort_field?: string | { location_field: string; geo_reference: unknown } | null;
  descending?: boolean | null;
}

export const value = (thing: Fields, field: string): unknown =>
  Object.hasOwn(thing, field) ? thing[field] : undefined;

/** What a thing has to have, as somebody sees it. */
export type ThingTest = (thing: Fields) => boolean;

/** Whether a thing meets all constraints. They are read once, for all things of a search. */
export function meets_all(constraints: Constraint[] = []): ThingTest {
  const tests = constraints.map(test_of);
  return (thing) => tests.every((test) => test(thing));
}

function test_of({ key = '', constraint_type = '', value: operand, opts }: Constraint): ThingTest {
  if (constraint_type === 'and') return meets_all(opts);
  if (constraint_type === 'or') {
    const tests = (opts ?? []).map(test_of);
    return (thing) => tests.some((test) => test(thing));
  }
  // Requests name no others.
  const test = (all_search_constraints.get(constraint_type) as ConstraintTest)(operand);
  if (EMAIL_CONSTRAINTS.has(constraint_type)) return (thing) => emails(thing).some(test);
  if (key === '_all') return (thing) => test(JSON.stringify(thing));
  return (thing) => test(value(thing, key));
}

/** Of the user's own account, and of the outside accounts that he signs in with. */
const emails = ({ authentication }: Fields): unknown[] =>
  Object.values(authentication ?? {}).map((account) => account?.email);

/** By constraint type: whether the field holds the reference to a thing. */
const naming = new Map<string | undefined, (stored: unknown, reference: unknown) => boolean>([
  ['equals', (stored, reference) => stored === reference],
  ['contains', (stored, reference) => Array.isArray(stored) && stored.includes(reference)],
]);

/**
 * What has to belong to one thing and is stored as another's needs no look at rights. All other constraints come
 * after that look: else the time of an answer would tell what stands in texts that its reader may not see.
 */
function may_belong(constraints: Constraint[] = []): ThingTest {
  const tests = constraints.flatMap(({ key = '', constraint_type, value: operand }) => {
    const names = referred_id(operand) && key !== '_id' ? naming.get(constraint_type) : undefined;
    return names ? (thing: Fields) => names(value(thing, key), operand) : [];
  });
  return (thing) => tests.every((test) => test(thing));
}

/** A thing as somebody sees it. */
export interface Found {
  thing: Thing;
  fields: Fields;
}

/** Those among the things that he sees and that meet all constraints, by the rules that phones follow too. */
export function* filter(
  things: readonly Thing[],
  constraints: Constraint[] | undefined,
  see: (thing: Thing) => Fields | undefined,
): Work<Found[]> {
  const found: Found[] = [];
  const meets = meets_all(constraints);
  const belongs = may_belong(constraints);
  for (const thing of things) {
    yield;
    if (!thing.data || !belongs(thing.data)) continue;
    const fields = see(thing);
    if (fields && meets(fields)) found.push({ thing, fields });
  }
  return found;
}

/** Things that are sorted in one go. */
const PIECE = 200;

/** The first of them when they are sorted. They come in the order of their ids, which decides where values are equal. */
export function* first_sorted(
  found: Found[],
  count: number,
  sorts: Sort[] = [],
  visit = '',
): Work<Found[]> {
  // Ids have a plain order, other texts that of a dictionary.
  const ids = new Map<Fields, number>();
  const sortings = sorts.flatMap((one) => sorting(one, ({ fields }) => ids.get(fields), visit));
  if (!sortings.length) return found.slice(0, count);
  const order = row_order(sortings);
  let first: SortRow<Found>[] = [];
  for (let at = 0; at < found.length; at += PIECE) {
    yield;
    const piece = found.slice(at, at + PIECE);
    for (const [index, { fields }] of piece.entries()) ids.set(fields, at + index);
    const last = first.length < count ? undefined : first.at(-1);
    const better = piece
      .map((one) => sort_row(one, sortings))
      .filter((row) => !last || order(row, last) < 0);
    if (better.length) first = [...first, ...better].sort(order).slice(0, count);
  }
  return first.map(({ item }) => item);
}

function sorting(
  { sort_field, descending }: Sort,
  by_id: (found: Found) => number | undefined,
  visit: string,
): Sorting<Found>[] {
  if (!sort_field || sort_field === '_unsorted') return [];
  if (sort_field === '_id') return [{ extract: by_id, descending: !!descending }];
  if (sort_field === '_random_sorting') {
    // One order for all pages of a list, and another one when the app is opened again.
    const shuffled = ({ thing }: Found) => hash('md5', `${visit}${thing.id}`);
    return [{ extract: shuffled }];
  }
  if (typeof sort_field === 'string') {
    return [{ extract: ({ fields }) => value(fields, sort_field), descending: !!descending }];
  }
  const start = place(sort_field.geo_reference);
  return [
    {
      extract({ fields }) {
        const end = place(value(fields, sort_field.location_field));
        return start && end && distance(start, end);
      },
      descending: !!descending,
    },
  ];
}

/** An address is a record, or in its older form a geohash, "/" and the text. */
function place(address: unknown): { lat: number; lng: number } | undefined {
  if (typeof address === 'string' && address.includes('/')) {
    const { latitude, longitude } = ngeohash.decode(address.slice(0, address.indexOf('/')));
    return { lat: latitude, lng: longitude };
  }
  const { lat, lng } = (address ?? {}) as Record<string, unknown>;
  return typeof lat === 'number' && typeof lng === 'number' ? { lat, lng } : undefined;
}
