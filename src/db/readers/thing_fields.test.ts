/*
 * Checks that a reader of one field of a thing runs again only when that field's value differs, or
 * when it has also read the present moment. `FieldsDB` hands each field that is read to a
 * ThingFields, and `reads` collects what an autorun got in each run. Changes are told in batches,
 * so the tests await `updates` before they compare.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import type { AuthorValue } from '@/lang/contracts/values';
import { autorun, wait_for_updates } from '@/u/shared/async/autorun';
import { add_thing_types, MemoryDB } from '../../../test/memory_db';
import { open_world } from '../../../test/world';
import { read_present, ThingFields } from './thing_fields';

const updates = () => new Promise<void>((resolve) => wait_for_updates(resolve));
class FieldsDB extends MemoryDB {
  private readonly fields = new ThingFields(this);
  override _register_field(id: string, path: readonly string[]): void {
    this.fields.register(id, path);
  }
}
let db: FieldsDB;

beforeAll(() => {
  add_thing_types({ book: { title: 'text', pages: 'number', words: 'list.text' } });
  open_world({
    lib: {
      db_instance: () => db,
    },
  });
});
beforeEach(() => {
  db = new FieldsDB();
  db.add('custom.book', { emma: { title: 'Emma', pages: 474, words: ['a'] } });
});

/** What an effect has read of the field, each time that it ran. */
function reads(field: string): AuthorValue[] {
  const seen: AuthorValue[] = [];
  autorun(() => void seen.push(db.get('emma').child(field).raw()));
  return seen;
}

test('who has read a field runs again when that field has another value', async () => {
  const [titles, pages, words] = ['title', 'pages', 'words'].map(reads);
  db.get('emma').child('pages').set(500);
  await updates();
  // An equal list in a new array: values are compared by content, so `words` gets no second entry
  // for it.
  db.get('emma').child('words').set(['a']);
  await updates();
  db.get('emma').child('words').set(['a', 'b']);
  await updates();
  expect({ titles, pages, words }).toEqual({
    titles: ['Emma'],
    pages: [474, 500],
    words: [['a'], ['a', 'b']],
  });
});

test('who reads between a change and the next runs has the new value, the others get it', async () => {
  const early = reads('pages');
  db.get('emma').child('pages').set(500);
  // This read comes while the change is still unsettled. It settles it, which tells the early
  // reader, and has 500 at once, so the late one needn't run again.
  const late = reads('pages');
  await updates();
  expect({ early, late }).toEqual({ early: [474, 500], late: [500] });
  // There and back before the next runs: 500 is compared with 500, and nobody runs.
  db.get('emma').child('pages').set(474);
  db.get('emma').child('pages').set(500);
  await updates();
  expect({ early, late }).toEqual({ early: [474, 500], late: [500] });
  db.get('emma').child('pages').set(474);
  await updates();
  expect({ early, late }).toEqual({ early: [474, 500, 474], late: [500, 474] });
});

test('data that are dropped are loaded again for whoever reads a field', async () => {
  const pages = reads('pages');
  db.add('custom.book', { emma: { title: 'Emma', pages: 512 } });
  // Dropped data count as unknown, never as equal to what was seen, so the reader runs again and
  // gets the 512 put on the server.
  db.flush('emma');
  await updates();
  await updates();
  expect(pages.at(-1)).toBe(512);
  db.get('emma').delete();
  await updates();
  expect(pages.at(-1)).toBeFalsy();
});

test('what rests on the present moment is worked out anew with each change of its thing', async () => {
  let runs = 0;
  autorun(() => {
    runs++;
    db.get('emma').child('pages').get();
    read_present();
  });
  // The autorun has read `pages`, not `title`; it is `read_present` that makes it run a second
  // time.
  db.get('emma').child('title').set('Emma Woodhouse');
  await updates();
  expect(runs).toBe(2);
});
