/*
 * Sets jobs of the database, from planning a query to grouping by day, against short pieces of
 * plain JavaScript. Each runtime side opens its own in-memory database first and returns the
 * function that does one round, so loading and imports stay out of the repeated work. Queries are
 * nested nodes: prev or prevs holds the input of the node around it. The data comes from formulas,
 * so both sides work on the same values in each run.
 */
import { DAY_MS } from '@/constants/time';
import type { QueryNode } from '@/db/db';
import type { Bench } from './bench.ts';

const BOOK = 'custom.book';
const COUNT = 10_000;
const fields = { title: 'text', author: 'text', pages: 'number', finished: 'boolean', on: 'date' };

async function open_db() {
  Object.assign(globalThis, { window: globalThis, isNativeRuntime: true });
  const { open_world } = await import('../test/world.ts');
  const { add_thing_types, MemoryDB } = await import('../test/memory_db.ts');
  add_thing_types({ book: fields });
  const db = new MemoryDB();
  open_world({ lib: { db_instance: () => db } });
  return db;
}

/** Things that are loaded already, by their ids. */
async function open_db_with(things: object[]) {
  const db = await open_db();
  // entries() pairs each thing with its index, so the keys are 0, 1, 2 and so on. The ids are then
  // read back from the database.
  db.add(BOOK, Object.fromEntries(things.entries()));
  const ids = [...db.things.keys()];
  for (const id of ids) db._ensure_loading(id);
  return { db, ids };
}

/** The same each time, and in no order. */
const mixed = (index: number) => (index * 7919) % COUNT;
/**
 * Record 1 has the title "Title 63z", as 7919 is 63z in base 36, and 5838 pages. Page counts run
 * from 0 to 9,999, once each.
 */
const records = Array.from({ length: COUNT }, (_, index) => ({
  title: `Title ${mixed(index).toString(36)}`,
  author: "O'Neil",
  pages: mixed(index + 1),
}));

/**
 * Read it from the inside out: all books, then five constraints, then the sort. It is only planned
 * here, so the database needs no things.
 */
const query: QueryNode = {
  t: 'Sort',
  sorts_list: [{ sort_field: 'title', descending: false }],
  prev: {
    t: 'Filter',
    constraints: [
      { key: 'author', constraint_type: 'equals', value: 'Jane Austen' },
      { key: 'pages', constraint_type: 'greater than', value: 100 },
      { key: 'pages', constraint_type: 'less than', value: 900 },
      { key: 'finished', constraint_type: 'equals', value: true },
      { key: 'on', constraint_type: 'greater than', value: 1767225600000 },
    ],
    prev: { t: 'All', type: BOOK },
  },
};

const planning = {
  async kestro() {
    const db = await open_db();
    return () => db.build_query_plan(query);
  },
  'one JSON copy': () => () => JSON.parse(JSON.stringify(query)),
};

const filtering_and_sorting = {
  async kestro() {
    const { db, ids } = await open_db_with(records);
    const { pass_filter, sort_in_memory } = await import('@/db/query_utils');
    const things = ids.map((id) => db.get(id));
    // More than 5,000 pages leaves 4,999 of the records to sort.
    const constraints = [{ key: 'pages', constraint_type: 'greater than', value: COUNT / 2 }];
    return () => {
      // filter makes a new array each round, so things keeps its mixed order for the next one.
      const found = things.filter((thing) => pass_filter(thing, constraints, BOOK));
      return sort_in_memory(found, [{ sort_field: 'title' }], BOOK);
    };
  },
  'a plain loop': () => {
    const { compare } = new Intl.Collator('en-US');
    return () =>
      records.filter(({ pages }) => pages > COUNT / 2).sort((a, b) => compare(a.title, b.title));
  },
};

/** Each round is another letter in the search field of a list. */
const letters = [...'0123456789abcdefghijklmnopqrstuvwxyz'];
/**
 * Each caller gets a count of its own, so both sides go through the same 36 characters in the same
 * order. After z it starts again at 0.
 */
const next_letter = () => {
  let count = 0;
  return () => letters[count++ % letters.length] as string;
};
const searching = {
  async kestro() {
    const { db, ids } = await open_db_with(records);
    const { ThingQuestions } = await import('@/db/readers/thing_questions');
    const { shrink_object } = await import('@/lang/json/shrinks');
    const questions = new ThingQuestions(db);
    db.ask_things = (...asked) => questions.ask(...asked);
    const contains = { type: 'Message', name: 'contains' };
    const letter = next_letter();
    return () => {
      // The expression is built anew each round because its letter changes. A "t" matches all
      // titles through the word Title, while a "6" matches only some, such as "Title 63z".
      const lowercase = {
        type: 'Message',
        name: 'to_lowercase',
        next: { ...contains, args: letter() },
      };
      const value = {
        type: 'InjectedValue',
        next: { type: 'Message', name: 'title', next: lowercase },
      };
      const constraint = { key: '_advanced_search_constraint', value: shrink_object(value) };
      // list is declared further down, which works because this runs after the whole module has
      // been evaluated.
      return db.all({ t: 'Filter', constraints: [constraint], prev: list(ids, BOOK) });
    };
  },
  'a plain loop': () => {
    const letter = next_letter();
    return () => {
      const typed = letter();
      return records.filter(({ title }) => title.toLowerCase().includes(typed));
    };
  },
};

const ids = Array.from({ length: COUNT }, (_, index) => `1700000000000x${mixed(index)}`);
/**
 * The shift halves the index, so 0 and 1 both give the first id, 2 and 3 the second. That makes
 * 10,000 entries with 5,000 different ids, which are also what the two intersected lists share.
 */
const repeated = ids.map((_, index) => ids[index >> 1] as string);
const list = (data: unknown[], ktype_id = 'text'): QueryNode => ({ t: 'Static', ktype_id, data });

/** Everything a plan gives, from a plan that is made already. */
const reading = (make_plan: () => QueryNode) => async () => {
  const db = await open_db();
  // Made once, so the rounds share one plan and measure reading alone.
  const plan = make_plan();
  return () => db.all(plan);
};

const unique = {
  kestro: reading(() => ({ t: 'Unique', prev: list(repeated) })),
  'a plain Set': () => () => [...new Set(repeated)],
};
const intersecting = {
  kestro: reading(() => ({ t: 'Intersect', prevs: [list(repeated), list(ids)] })),
  'a plain Set': () => () => {
    const known = new Set(repeated);
    return ids.filter((id) => known.has(id));
  },
};

const ZONE = 'America/New_York';
const FIRST = Date.UTC(2016, 0, 1);
const TEN_YEARS = 3652 * DAY_MS;
/**
 * Even steps over the whole span, in mixed order: index 0 gives FIRST, and index 1 gives 0.7919 of
 * the span, about 2,892 days later.
 */
const dates = ids.map((_, index) => FIRST + Math.floor((mixed(index) / COUNT) * TEN_YEARS));

const grouping = {
  async kestro() {
    // These ids belong to the things just added and hide the module's own ids.
    const { db, ids } = await open_db_with(dates.map((on) => ({ on })));
    // Days are those of ZONE: FIRST is midnight in UTC, but 19:00 of the day before in New York.
    const by_day = { message: 'on', fn: 'day', start: FIRST, interval: 1, timezone_string: ZONE };
    const plan: QueryNode = {
      t: 'GroupBy',
      groupings: [by_day],
      aggregations: [{ fn: 'count' }],
      prev: list(ids, BOOK),
    };
    return () => db.all(plan);
  },
  async 'one moment per date'() {
    const { default: moment } = await import('moment-timezone');
    // Finds the start of each day only, without grouping or counting.
    return () => dates.map((date) => moment.tz(date, ZONE).startOf('day').valueOf());
  },
};

export default {
  'the plan of a search with 5 constraints': planning,
  'filter 10,000 things, and sort them by a text': filtering_and_sorting,
  'a letter in the search field of a list of 10,000 things': searching,
  '10,000 ids without repeats': unique,
  'what two lists of 10,000 ids share': intersecting,
  'group 10,000 dates by day': grouping,
} satisfies Bench;
