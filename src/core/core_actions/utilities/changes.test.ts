import { beforeEach, expect, test, vi } from 'vitest';
import { open_world } from '../../../../test/world';

vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import '@/core/core_elements';
import type { AuthorValue } from '@/lang/contracts/values';
import { Message } from '@/lang/evaluation/state_keys';
import { or_throw } from '@/lib';
import {
  apply_default_fields,
  get_data_to_refresh_for_change_action,
  pre_process_properties,
} from './generic_actions_utilities';
import { update_thing } from './update_thing';

const field = (value: string, default_val?: unknown) => ({ display: value, value, default_val });
const user_types = {
  book: {
    display: 'Book',
    fields: {
      title: field('text', 'Untitled'),
      pages: field('number', 1),
      tags: field('list.text'),
      read: field('boolean', null),
    },
  },
};
let book: AuthorValue;
beforeEach(() => {
  open_world({
    app: { user_types },
    lib: { kestro_version: () => 30, current_user: () => ({ _id: () => 'no_user' }) },
  });
  book = or_throw()
    .db_instance()
    .create('custom.book', { tags: ['a', 'b', 'a'], 'Modified Date': 1 });
});
const change = (key: string, value?: unknown, action?: string) => ({ key, value, action });

test.each([
  ['a value of another type', change('title', 5), { title: '5' }],
  ['a list without an action', change('tags', ['x', 1]), { tags: ['x', '1'] }],
  ['one text in place of a list', change('tags', 'poem'), { tags: ['poem'] }],
  ['one more item', change('tags', 'c', 'add'), { tags: ['a', 'b', 'a', 'c'] }],
  ['one item less', change('tags', 'a', 'remove'), { tags: ['b', 'a'] }],
  ['more items', change('tags', ['c'], 'add_list'), { tags: ['a', 'b', 'a', 'c'] }],
  ['one occurrence for each item', change('tags', ['a', 'a'], 'remove_list'), { tags: ['b'] }],
  ['an empty list', change('tags', null, 'clear_list'), { tags: [] }],
  ['nothing that its type lacks', change('color', 'red'), { tags: ['a', 'b', 'a'] }],
])('a thing gets %s', async (_, one, written) => {
  await update_thing(book, { 0: one }, 'custom.book');
  expect(book.raw()).toMatchObject(written);
  expect(book.raw()['Modified Date']).toBeGreaterThan(1);
  expect(book.raw()).not.toHaveProperty('color');
});

test('all new values are written at once, of a field the last one', async () => {
  const write = vi.spyOn(or_throw().db_instance(), '_set_local');
  const [misspelt, tags, title] = [
    change('title', 'Ema'),
    change('tags', ['x']),
    change('title', 'Emma'),
  ];
  await update_thing(book, { 0: misspelt, 1: tags, 2: title });
  expect(write).toHaveBeenCalledTimes(1);
  expect(book.raw()).toMatchObject({ title: 'Emma', tags: ['x'] });
});

test('changes apply in order, up to one that nobody knows', async () => {
  const changes = { 10: change('tags', 'x', 'shuffle'), 2: change('title', 'Emma') };
  await expect(update_thing(book, changes)).rejects.toThrow('unrecognized action: shuffle');
  expect(book.raw()).toMatchObject({ title: 'Emma', 'Modified Date': 1 });
});

test('another type, or no thing, is left alone', async () => {
  await update_thing(book, { 0: change('title', 'Emma') }, 'custom.author');
  await update_thing(null, { 0: change('title', 'Emma') });
  expect(book.raw().title).toBe(undefined);
});

test.each([
  [undefined, { 0: change('title', 'Untitled'), 1: change('pages', 1) }],
  [
    { 1: change('title', 'Emma'), 2: null },
    { 1: change('title', 'Emma'), 2: null, 3: change('pages', 1) },
  ],
])('a new thing with %j gets the defaults of its type behind them', (initial_values, expected) => {
  const { initial_values: values } = apply_default_fields('initial_values', 'custom.book', {
    initial_values,
  });
  expect(values).toEqual(expected);
});

test('what is done to a list takes its items; a field that is none is set', () => {
  const { db_instance } = or_throw();
  const list = db_instance().static_list('text', ['x']);
  const changes = { 0: change('tags', list, 'add_list'), 1: change('title', 'Emma', 'add') };
  pre_process_properties({ changes }, 'changes', 'custom.book');
  expect(changes).toEqual({
    0: change('tags', ['x'], 'add_list'),
    1: { key: 'title', value: 'Emma' },
  });
});

test('a run forgets what it knew of a changed thing, but for the new values', () => {
  const changes = { 0: change('title', 5), 1: change('tags', 'x', 'add') };
  const key = (message: string) => Message({ prev: book, message, prior_ktype_id: 'custom.book' });
  expect(get_data_to_refresh_for_change_action(book, 'custom.book', changes)).toEqual({
    [key('title')]: '5',
    [key('tags')]: null,
    [key('Modified Date')]: null,
  });
  expect(get_data_to_refresh_for_change_action(null, 'custom.book', changes)).toEqual({});
});
