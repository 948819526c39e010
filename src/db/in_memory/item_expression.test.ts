/*
 * Evaluates stored expressions for two books, once as a whole with `read_anew` and once split into
 * remembered parts, and expects the same values from both. The last test then looks into the
 * remembered parts to prove that a changed search text reuses them.
 */
import { beforeAll, expect, test } from 'vitest';
import type { AuthorValue } from '@/lang/contracts/values';
import { shrink_object } from '@/lang/json/shrinks';
import { type Stored, text, value } from '../../../example/app/stored_forms';
import { add_thing_types, MemoryDB } from '../../../test/memory_db';
import { open_world } from '../../../test/world';
import { evaluate_for_item, type Recall, read_anew } from './item_expression';

const db = new MemoryDB();

// The second book has no author and no words, so the rows below also meet empty fields.
beforeAll(() => {
  add_thing_types({
    book: { title: 'text', pages: 'number', author: 'custom.author', words: 'list.text' },
    author: { name: 'text' },
  });
  open_world({ lib: { db_instance: () => db } });
  db.add('custom.author', { jane: { name: 'Jane' } });
  db.add('custom.book', {
    emma: {
      title: 'Emma',
      pages: 474,
      author: '1348695171700984260__LOOKUP__jane',
      words: ['Emma', 'Box'],
    },
    odes: { title: 'odes', pages: 90 },
  });
});

const its = (...operators: Stored[]) => value('InjectedValue', {}, ...operators);
const title = { name: 'title' };
const lower = { name: 'to_lowercase' };
const has = (args: unknown) => ({ name: 'contains', args });

/** Keeps parts, and tells which were read. */
function remembering() {
  const parts = new Map<string, unknown>();
  // Asking `has` keeps a result whatever it is, even an undefined one.
  const recall: Recall = (part, read) => {
    if (!parts.has(part)) parts.set(part, read());
    return parts.get(part) as ReturnType<typeof read>;
  };
  return { parts, recall };
}

const evaluated = (stored: unknown, id: string, recall: Recall): AuthorValue =>
  evaluate_for_item(shrink_object(stored as AuthorValue), db.get(id), 'custom.book', recall);

// Expected values stand in the order emma, odes: 474 pages are more than 100, 90 are not.
test.each<[string, unknown, [AuthorValue, AuthorValue]]>([
  ['a field', its(title, lower, has('em')), [true, false]],
  [
    'two fields',
    its(title, has('E'), {
      name: 'and_',
      args: its({ name: 'pages' }, { name: 'greater_than', args: 100 }),
    }),
    [true, false],
  ],
  [
    'a field of what a field holds',
    its({ name: 'author' }, { name: 'name' }, has('Jan')),
    [true, false],
  ],
  ['a text around a field', text('"', its(title), '"'), ['"Emma"', '"odes"']],
  [
    'a field that is compared with another one',
    its({ name: 'words' }, { name: 'contains', args: its(title) }),
    [true, false],
  ],
  ['a field that was deleted', its({ name: 'gone' }, { name: 'equals', args: null }), [null, null]],
])('%s has the same value in parts', (_, stored, expected) => {
  // Each item gets a recall of its own. A part is named by its expression without the item's id,
  // so a shared one would give odes the title of emma.
  const values = (recall: () => Recall) =>
    ['emma', 'odes'].map((id) => evaluated(stored, id, recall()));
  expect(values(() => read_anew)).toEqual(expected);
  expect(values(() => remembering().recall)).toEqual(expected);
});

test('with another letter a search reads nothing of a thing again', () => {
  const { parts, recall } = remembering();
  // The typed text is an argument of `contains`, which therefore stays outside the part; title and
  // lowercase form the part, and its name is the same for each text.
  const finds = (typed: string) => evaluated(its(title, lower, has(typed)), 'emma', recall);
  expect(finds('e')).toBe(true);
  expect([...parts.values()]).toEqual([['emma', 'text']]);
  // The real title lacks "remember", so the next search can succeed only by using the replaced
  // entry.
  parts.set([...parts.keys()][0] as string, ['as remembered', 'text']);
  expect(finds('remember')).toBe(true);
  expect(parts.size).toBe(1);
});
