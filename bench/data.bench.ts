/*
 * Three rows are measured on a phone's database of 5,000 things: reading a field, moving one thing
 * within 50 sorted lists, and starting from storage. The database contestants get theirs from
 * open_db, which joins a ClientDB to a server in memory and has each list read by an effect. The
 * others do comparable work with bare boxes, arrays or JSON. Preparation ends before the returned
 * function is timed.
 */
import type { AppNode } from '@/lang/nodes';
import type { Bench } from './bench.ts';
import { prepare, settle } from './timers.ts';

const BOOK = 'custom.book';
const THINGS = 5000;
const LISTS = 50;

/**
 * Padding makes all ids equally long. As 7919 and 5,000 share no factor, each page number from 0
 * to 4,999 occurs once, in scattered order: thing 1 has 2,919 pages, thing 2 has 838.
 */
const books = Object.fromEntries(
  Array.from({ length: THINGS }, (_, index) => [
    `1700000000000x${String(index).padStart(18, '0')}`,
    { title: `Title ${index}`, pages: (index * 7919) % THINGS, about: 'x'.repeat(200) },
  ]),
);
const ids = Object.keys(books);
const first = ids[0] as string;

/** A phone's database whose server answers at once, with its things in lists that a view shows. */
async function open_db(lists = LISTS) {
  prepare();
  await import('@/mobile/prelude');
  const { open_world } = await import('../test/world.ts');
  const { add_thing_types, MemoryDB } = await import('../test/memory_db.ts');
  const { ClientDB } = await import('@/db/client_db');
  const { with_eval_node } = await import('@/lang/evaluation/eval_node_state');
  const { autorun } = await import('@/u/shared/async/autorun');
  add_thing_types({ book: { title: 'text', pages: 'number', about: 'text' } });
  const server = new MemoryDB();
  server.add(BOOK, books);

  const start = () => {
    const db = new ClientDB(undefined, 'bench', 'test', true);
    db.elasticsearch = (command, ...request) => {
      if (command !== 'bulk_watch') server.elasticsearch(command, ...request);
    };
    db.watch_topic = () => () => {};
    return db;
  };
  const db = start();
  const location = { once_online: () => {} };
  const names = { appname: () => 'bench', app_version: () => 'test' };
  open_world({ lib: { ...names, db_instance: () => db, location } });
  const view = { owner: { root: () => ({ id: () => 'home' }) }, serialize: () => 'home' };
  const in_view = <T>(fn: () => T) => with_eval_node(view as unknown as AppNode, fn);
  for (let n = 0; n < lists; n++) {
    // With 50 lists the limits run from -100 to -51, below the smallest page number, 0. So each
    // list holds all 5,000 things and yet is a query of its own.
    const longer = { key: 'pages', constraint_type: 'greater than', value: n - 100 };
    const list = in_view(() => db.find(BOOK, [longer], [{ sort_field: 'pages' }]));
    autorun(() => list.all_ids().length);
  }
  return { db, start, in_view };
}

const READS = 1000;
/** So that a single read can be told from the clock. */
const many = (read: () => unknown) => () => {
  // A run's milliseconds for 1,000 reads are also the microseconds of one: 0.5 ms in all means 0.5
  // µs each.
  for (let n = 0; n < READS; n++) read();
};

const reading = {
  async kestro() {
    const { db, in_view } = await open_db(1);
    const field = db.get(first).child('title');
    return many(() => in_view(() => field.get()));
  },
  async 'a box'() {
    prepare();
    const { Box } = await import('@/u/shared/async/autorun');
    return many(Box('Title 0'));
  },
};

const next_place = () => Math.floor(Math.random() * THINGS);

const editing = {
  async kestro() {
    const { db } = await open_db();
    const pages = db.get(first).child('pages');
    return () => {
      pages.set(next_place());
      // This is inside the timed run, so that work put off by the write is counted with it.
      settle();
    };
  },
  'plain lists of ids': () => {
    const lists = Array.from({ length: LISTS }, () => [...ids]);
    return () => {
      const place = next_place();
      for (const list of lists) {
        list.splice(list.indexOf(first), 1);
        // The list is one shorter by now, so place 4,999 puts the id at the very end.
        list.splice(place, 0, first);
      }
    };
  },
};

const starting = {
  async kestro() {
    const { start } = await open_db();
    settle();
    // Each run makes a new ClientDB, so nothing held by the one that filled the storage helps it.
    return () => start().populate_from_storage();
  },
  async 'reading its JSON'() {
    await open_db();
    settle();
    const { getAllKeys, getItem } = await import('@/mobile/local_storage');
    return () => (getAllKeys() ?? []).map((key) => JSON.parse(getItem(key) ?? ''));
  },
};

export default {
  '1,000 reads of a field in a view': reading,
  'one edit among 5,000 things in 50 lists': editing,
  'a start from the stored 5,000 things and 50 lists': starting,
} satisfies Bench;
