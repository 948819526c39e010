/*
 * Checks when answers about things are worked out afresh and which readers hear of it. Each test
 * gives the shared `db` a new MemoryDB, which the world looks up at each call, and builds its own
 * ThingQuestions on it. Autoruns stand in for lists, and destroying one leaves its question
 * without that reader.
 */
import { beforeAll, expect, test } from 'vitest';
import type { AuthorValue } from '@/lang/contracts/values';
import { autorun, Box, wait_for_updates } from '@/u/shared/async/autorun';
import { add_thing_types, MemoryDB } from '../../../test/memory_db';
import { open_world } from '../../../test/world';
import { ThingQuestions } from './thing_questions';

const updates = () => new Promise<void>((resolve) => wait_for_updates(resolve));
let db: MemoryDB;

beforeAll(() => {
  add_thing_types({ book: { title: 'text', pages: 'number' } });
  open_world({
    lib: {
      db_instance: () => db,
    },
  });
});

test('a change asks the changed thing alone, and its list hears of another answer only', async () => {
  db = new MemoryDB();
  db.add('custom.book', { emma: { pages: 474 }, odes: { pages: 90 }, walden: { pages: 300 } });
  const questions = new ThingQuestions(db);
  const asked: string[] = [];
  const is_long = (thing: AuthorValue) => {
    asked.push(thing._id());
    return thing.child('pages').get() > 200;
  };
  const ids = ['emma', 'odes', 'walden'];
  const lists = [[], []] as string[][];
  for (const list of lists) {
    autorun(() => list.push(questions.ask('is long', ids, is_long).join()));
  }
  // The second list adds no runs: it finds the answers that the first one had worked out under the
  // same name.
  expect(asked.splice(0)).toEqual(ids);

  // The title has no part in the answer, yet odes is asked again. It stays false at 90 pages, so
  // neither list runs.
  db.get('odes').child('title').set('Odes');
  await updates();
  expect(asked.splice(0)).toEqual(['odes']);

  // Odes turns true at 900 and walden stays true at 350: two are asked, but each list gains one
  // entry only.
  db.get('odes').child('pages').set(900);
  db.get('walden').child('pages').set(350);
  await updates();
  expect(asked.splice(0).sort()).toEqual(['odes', 'walden']);
  expect(lists).toEqual(Array(2).fill(['true,false,true', 'true,true,true']));
});

test('a list that has seen a change hears of it, too, when that is taken back', async () => {
  db = new MemoryDB();
  db.add('custom.book', { emma: { pages: 474 } });
  const questions = new ThingQuestions(db);
  const other = Box(0);
  let shown: number[] = [];
  autorun(() => {
    other();
    shown = questions.ask('pages', ['emma'], (thing) => thing.child('pages').get());
  });
  const pages = db.get('emma').child('pages');
  pages.set(500);
  // So the list doesn't have to find out whether the answers are others.
  other(1);
  await updates();
  expect(shown).toEqual([500]);
  // This has to be compared with the 500 that the list read last: against the 474 from before, it
  // would seem unchanged.
  pages.set(474);
  await updates();
  expect(shown).toEqual([474]);
});

test('who asks about a thing whose data were dropped waits for new ones', () => {
  db = new MemoryDB();
  db.add('custom.book', { emma: { pages: 474 } });
  const questions = new ThingQuestions(db);
  const pages = () => questions.ask('pages', ['emma'], (thing) => thing.child('pages').get());
  expect(pages()).toEqual([474]);
  db.add('custom.book', { emma: { pages: 500 } });
  db.hold();
  db.flush('emma');
  // An answer is recorded only after its callback has returned, so this failure leaves none behind
  // and the later read gets 500.
  expect(pages).toThrow();
  db.release();
  expect(pages()).toEqual([500]);
});

test('what nobody asks any more is forgotten with the next change', async () => {
  db = new MemoryDB();
  db.add('custom.book', { emma: { pages: 474 }, odes: { pages: 90 } });
  const questions = new ThingQuestions(db);
  const asked: string[] = [];
  const ask = () =>
    questions.ask('pages', ['emma', 'odes'], (thing) => {
      asked.push(thing._id());
      return thing.child('pages').get();
    });
  autorun(ask).destroy();
  autorun(ask).destroy();
  expect(asked.splice(0)).toEqual(['emma', 'odes']);
  // Only emma changes, but the question has no reader left and goes as a whole, so odes is asked
  // again, too.
  db.get('emma').child('pages').set(500);
  await updates();
  autorun(ask).destroy();
  expect(asked).toEqual(['emma', 'odes']);
});

test('of all that somebody has typed into a search field, only the last words are remembered', () => {
  db = new MemoryDB();
  db.add('custom.book', { emma: { title: 'Emma' } });
  const questions = new ThingQuestions(db);
  let asked = 0;
  const type = (word: string) => {
    const has_word = (thing: AuthorValue) => {
      asked++;
      return thing.child('title').get().includes(word);
    };
    autorun(() => questions.ask(word, ['emma'], has_word)).destroy();
  };
  for (const word of ['E', 'Em', 'E']) type(word);
  expect(asked).toBe(2);
  // Two runs so far and a hundred new words make 102. When 20 questions are held, the next new
  // name drops those without a reader, so E is gone by the end and asking it makes 103.
  for (let count = 0; count < 100; count++) type(`Emma ${count}`);
  type('E');
  expect(asked).toBe(103);
});
