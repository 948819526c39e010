import { all_search_constraints } from '../../../src/db/search_constraint_defs.ts';
import {
  anything,
  list,
  number,
  optional,
  record,
  type Shape,
  table,
  text,
  truth,
} from '../body.ts';
import { bad_request } from '../refusal.ts';
import type { Constraint, Sort } from './search.ts';

/*
 * What phones ask of the database, by the name of the command.
 */

/** What a search asks of each thing, is counted with all that is nested. */
const MOST_PARTS = 200;

const parts = <T>(part: Shape<T>): Shape<T[]> => list(part, MOST_PARTS);

const count = (constraints: Constraint[]): number =>
  constraints.reduce((sum, { opts = [] }) => sum + 1 + count(opts), 0);

const constraints: Shape<Constraint[]> = (value, place) => {
  const given = parts(constraint)(value, place);
  if (count(given) <= MOST_PARTS) return given;
  throw bad_request(`${place} has more than ${MOST_PARTS} constraints`);
};
const constraint: Shape<Constraint> = (value, place) => {
  const given = record({
    key: optional(text),
    constraint_type: optional(text),
    value: anything,
    // Others have settings there, which nobody here needs.
    opts: (opts, at) => (Array.isArray(opts) ? constraints(opts, at) : undefined),
  })(value, place);
  const { constraint_type = '' } = given;
  if (!['and', 'or'].includes(constraint_type) && !all_search_constraints.has(constraint_type)) {
    throw bad_request(`No things can be found by "${constraint_type}"`);
  }
  return given;
};

const find = { type: text, constraints: optional(constraints) };

const sort = record({
  sort_field: anything as Shape<Sort['sort_field']>,
  descending: optional(truth),
});

const search = record({
  ...find,
  sorts_list: optional(parts(sort)),
  from: optional(number),
  n: number,
  /** The fields to send; all, when it is absent. */
  columns: optional(list(text)),
  /** `lookup` names fields whose things are sent along. */
  extra: optional(record({ lookup: optional(list(text)) })),
});

const aggregate = record({
  ...find,
  aggregate: record({ fns: parts(record({ n: text, field: optional(text) })) }),
});

const grouping = record({
  message: text,
  fn: optional(text),
  start: optional(number),
  end: optional(number),
  interval: optional(number),
  timezone_string: optional(text),
});

export const requests = {
  get: record({ id: text }),
  search,
  aggregate,
  group_by: record({
    ...find,
    groupings: parts(grouping),
    aggregations: parts(record({ fn: text, message: optional(text) })),
    /** The buckets of the last row that the phone has. */
    last: optional(list(anything)),
    n: number,
  }),
  bulk_watch: record({ searches: list(record(find)) }),
  modify: record({
    data: record({
      type: text,
      items: list(record({ id: text, changes: table(record({ key: text, value: anything })) })),
    }),
  }),
};

export type Requests = {
  [Command in keyof typeof requests]: ReturnType<(typeof requests)[Command]>;
};
