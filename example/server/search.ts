import { createHash } from 'node:crypto';
import ngeohash from 'ngeohash';
import {
  all_search_constraints,
  distance,
  EMAIL_CONSTRAINTS,
} from '../../src/db/search_constraint_defs.ts';
import { type Sorting, sort_by } from '../../src/db/value_order.ts';
import { Refusal } from './refusal.ts';
import type { Fields } from './store.ts';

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

/** The things that meet all constraints, by the rules that phones follow too. */
export const filter = <T extends Fields>(things: T[], constraints: Constraint[] = []): T[] =>
  things.filter((thing) => constraints.every((constraint) => meets(thing, constraint)));

export const value = (thing: Fields, field: string): unknown =>
  Object.hasOwn(thing, field) ? thing[field] : undefined;

export function meets(thing: Fields, constraint: Constraint): boolean {
  const { key = '', constraint_type = '', value: operand, opts = [] } = constraint;
  if (constraint_type === 'and') return opts.every((one) => meets(thing, one));
  if (constraint_type === 'or') return opts.some((one) => meets(thing, one));
  const test = all_search_constraints.get(constraint_type);
  if (!test) {
    throw new Refusal(400, 'ClientError', `No things can be found by "${constraint_type}"`);
  }
  if (EMAIL_CONSTRAINTS.has(constraint_type)) {
    return emails(thing).some((email) => test(operand, email));
  }
  return test(operand, key === '_all' ? JSON.stringify(thing) : value(thing, key));
}

/** Of the user's own account, and of the outside accounts that he signs in with. */
const emails = ({ authentication }: Fields): unknown[] =>
  Object.values(authentication ?? {}).map((account) => account?.email);

/** The things come in the order of their ids, which decides where values are equal. */
export function sort<T extends Fields>(things: T[], sorts: Sort[] = [], visit = ''): T[] {
  // Ids have a plain order, other texts that of a dictionary.
  const ids = new Map<Fields, number>(things.map((thing, index) => [thing, index]));
  const by_id = (thing: Fields) => ids.get(thing);
  return sort_by(
    things,
    sorts.flatMap((one) => sorting(one, by_id, visit)),
  );
}

function sorting(
  { sort_field, descending }: Sort,
  by_id: (thing: Fields) => number | undefined,
  visit: string,
): Sorting<Fields>[] {
  if (!sort_field || sort_field === '_unsorted') return [];
  if (sort_field === '_id') return [{ extract: by_id, descending: !!descending }];
  if (sort_field === '_random_sorting') {
    // One order for all pages of a list, and another one when the app is opened again.
    const shuffled = ({ _id }: Fields) => createHash('md5').update(`${visit}${_id}`).digest('hex');
    return [{ extract: shuffled }];
  }
  if (typeof sort_field === 'string') {
    return [{ extract: (thing) => value(thing, sort_field), descending: !!descending }];
  }
  const start = place(sort_field.geo_reference);
  return [
    {
      extract(thing) {
        const end = place(value(thing, sort_field.location_field));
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
