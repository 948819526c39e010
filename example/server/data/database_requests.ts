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
import { Refusal } from '../refusal.ts';
import type { Constraint, Sort } from './search.ts';

/*
 * What phones ask of the database, by the name of the command.
 */

/** Of one request. Phones send some thirty searches together, and ask for 200 things. */
const MOST_SEARCHES = 100;
const MOST_THINGS = 10_000;

const constraint: Shape<Constraint> = (value, place) => {
  const given = record({
    key: optional(text),
    constraint_type: optional(text),
    value: anything,
    // Others have settings there, which nobody here needs.
    opts: (opts, at) => (Array.isArray(opts) ? list(constraint)(opts, at) : undefined),
  })(value, place);
  const { constraint_type = '' } = given;
  if (!['and', 'or'].includes(constraint_type) && !all_search_constraints.has(constraint_type)) {
    throw new Refusal(400, 'ClientError', `No things can be found by "${constraint_type}"`);
  }
  return given;
};

const find = { type: text, constraints: optional(list(constraint)) };

const sort = record({
  sort_field: anything as Shape<Sort['sort_field']>,
  descending: optional(truth),
});

const search = record({
  ...find,
  sorts_list: optional(list(sort)),
  from: optional(number),
  n: number,
  /** The fields to send; all, when it is absent. */
  columns: optional(list(text)),
  /** `lookup` names fields whose things are sent along. */
  extra: optional(record({ lookup: optional(list(text)) })),
});

const aggregate = record({
  ...find,
  aggregate: record({ fns: list(record({ n: text, field: optional(text) })) }),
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
  mget: record({ ids: list(text, MOST_THINGS) }),
  search,
  msearch: record({ searches: list(search, MOST_SEARCHES) }),
  aggregate,
  maggregate: record({ aggregates: list(aggregate, MOST_SEARCHES) }),
  group_by: record({
    ...find,
    groupings: list(grouping),
    aggregations: list(record({ fn: text, message: optional(text) })),
    /** The buckets of the last row that the phone has. */
    last: optional(list(anything)),
    n: number,
  }),
  bulk_watch: record({ searches: list(record(find), MOST_THINGS) }),
  modify: record({
    data: record({
      type: text,
      items: list(
        record({ id: text, changes: table(record({ key: text, value: anything })) }),
        MOST_THINGS,
      ),
    }),
  }),
};

export type Requests = {
  [Command in keyof typeof requests]: ReturnType<(typeof requests)[Command]>;
};
