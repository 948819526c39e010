/*
 * Checks how values pass between the runtime and plugin code in both directions. Each test opens a
 * fresh world with one book, wraps values with get_public_value or get_property_public_value, and
 * hands what code gives to convert_from_js_to_kestro. The logger is a mock, so tests can tell a
 * silent conversion from one that the owner hears of.
 */
import '@/mobile/prelude';
import { beforeEach, expect, test, vi } from 'vitest';
import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import { register_logger } from '@/logger';
import { NotReadyError } from '@/u/shared/errors';
import { user_types } from '../../example/app/data.ts';
import type { MemoryDB } from '../../test/memory_db.ts';
import { open_world } from '../../test/world.ts';
import { get_ktype, property_uses_default } from './fields';
import { convert_from_js_to_kestro } from './from_code';
import { get_property_public_value, get_public_value } from './public_values';

const log = vi.fn();
let db: MemoryDB;
let emma: AuthorValue;
/**
 * Answers for the declared types that refer to another property: custom_data_of finds 'text' under
 * of and becomes list.text, while custom_data_missing finds undefined and ends as null.
 */
const owner = {
  get_static_property: (name: string) => ({ type: 'custom.book', of: 'text' })[name],
};

// The world has to be open before its database can be asked for. The log is cleared because some
// tests count its calls.
beforeEach(() => {
  log.mockClear();
  register_logger({ log });
  open_world({ app: { user_types } });
  db = or_throw().db_instance() as AuthorValue;
  db.add('custom.book', { emma: { title_text: 'Emma', notes_text: null } });
  emma = db.get('emma');
  emma.child('title_text').get();
});

test.each([
  ['number', true, 'list.number'],
  [undefined, false, 'null'],
  ['_any_thing', true, 'list*'],
  ['custom_data_of', true, 'list.text'],
  ['custom_data_missing', false, 'null'],
  ['custom_data_element_of', false, 'null'],
])('the declared type %s, as a list: %s, is %s', (declared, is_list, type) => {
  expect(get_ktype(owner, declared, is_list)).toBe(type);
});

// Of the rows for LongText only the single text has its default; a list of texts or a date has
// not.
test.each([
  ['Dropdown', 'geographic_address', true, true],
  ['LongText', 'text', true, false],
  ['LongText', 'date', false, false],
  ['LongText', 'text', false, true],
  ['key_value_list', 'text', false, false],
])(
  'whether a field of %s and %s, as a list: %s, has its default',
  (...[editor, type, is_list, uses]) => {
    expect(property_uses_default(editor, type, is_list)).toBe(uses);
  },
);

// Plugin code can't unwrap the thing by calling __original itself, yet the conversion finds the
// same thing behind the wrapper.
test('a thing is read field by field, and only the runtime gets it back', () => {
  const book = get_public_value(emma, 'custom.book');
  expect(book.get('title_text')).toBe('Emma');
  expect(book.listProperties()).toContain('title_text');
  expect(() => book.get('is_empty')).toThrow('This fieldName does not exist: is_empty');
  expect(() => book.__original()).toThrow('Forbidden function');
  expect(convert_from_js_to_kestro(book, owner, 'custom.book')).toEqual({ value: emma });
});

// Wrapping a thing that hasn't arrived must not throw, as it happens outside the expectation; only
// reading a field does.
test('what is still loading stops the code that reads it', () => {
  db.hold();
  const late = get_public_value(db.get('late'), 'custom.book');
  expect(() => late.get('title_text')).toThrow(NotReadyError);
});

// A part needs both its bounds: get(0, 1) gives the first item, and get(0) is refused. The items
// are wrapped too, so the book in the list can be read by field.
test('lists are read in parts; one of anything tells its type by its items', () => {
  const list = get_public_value(db.static_list('custom.book', [emma]), 'list*');
  expect([list.length(), list.get(0, 1)[0].get('title_text')]).toEqual([1, 'Emma']);
  expect(() => list.get(0)).toThrow('Invalid from: undefined');
  expect(get_public_value(db.static_list('text', []), 'list*').length()).toBe(0);
});

// The option decides about the record form: the same date comes as { date: true, val: 5 } with it
// and as a Date without.
test('the server’s code is given dates and things as records', () => {
  const server = { fix_server_dates: true };
  const date = new Date(5);
  expect(get_public_value(date, 'date', server)).toEqual({ date: true, val: 5 });
  expect(get_public_value(date, 'date', { fix_server_dates: false })).toEqual(date);
  expect(get_public_value(db.static_list('number', [1, 2]), 'list.number', server)).toEqual({
    list: true,
    val: [1, 2],
  });
});

// Reading twice shows that dropping the action from what code is given doesn't touch the source,
// which still has it afterwards.
test('of pairs code is given the values, and the evaluated property stays as it is', () => {
  const pairs = { 0: { key: 'a', value: new Date(5), action: 'set' } };
  const field = { editor: 'key_value_list', value: 'date' };
  const given = () => get_property_public_value(pairs, owner, field);
  expect(given()).toEqual([{ key: 'a', value: new Date(5) }]);
  expect(given()).toEqual([{ key: 'a', value: new Date(5) }]);
  expect(pairs[0]).toHaveProperty('action', 'set');
});

// An empty text for a thing is stored as null. The value comes inside a record, so that a stored
// null differs from a refusal, which gives undefined.
test.each([
  ['number', 5, { value: 5 }],
  ['number', null, { value: null }],
  ['custom.book', '', { value: null }],
  ['_any_thing', true, { value: true }],
])('code that gives a %s %j stores it', (type, given, stored) => {
  expect(convert_from_js_to_kestro(given, owner, type)).toEqual(stored);
  expect(log).not.toHaveBeenCalled();
});

// The converted values must still carry enough of their type for messages to work on them: the
// book answers title_text, and the list [3, 4] counts 2.
test('what has no declared type is read, and shown, as the type that it shows', () => {
  const any = ktypes.get('_any_thing');
  const convert = (given: unknown, is_list = false) =>
    convert_from_js_to_kestro(given, owner, '_any_thing', is_list)?.value;
  const [book, list] = [convert(get_public_value(emma, 'custom.book')), convert([3, 4], true)];
  expect(any.get_message('title_text').evaluate(book)).toBe('Emma');
  expect(any.get_message('count').evaluate(list)).toBe(2);
  expect([any.runmode_display(convert(5)), any.runmode_display(list)]).toEqual(['5', '3, 4']);
});

// A single 5 isn't wrapped into a list when a list of numbers is declared. Each refusal is logged
// exactly once.
test.each([
  ['custom.book', { title: 'Emma' }, false],
  ['option.genre', 'No such genre', false],
  ['number', 5, true],
  ['_any_thing', () => {}, false],
])('what a %s can’t take is refused, and the owner is told', (type, given, is_list) => {
  expect(convert_from_js_to_kestro(given, owner, type, is_list)).toBeUndefined();
  expect(log).toHaveBeenCalledOnce();
});
