/*
 * Checks how stored values become expression nodes and what those nodes report about kind, type,
 * static value, display and ancestors. Small builders write values in stored form, stored_text
 * puts one into the text property of element e1 in a fresh app, and the tests question the node
 * found there. The one data source on offer takes its type from its own property, so a test can
 * pick whatever type a chain starts with.
 */
import { expect, test, vi } from 'vitest';
import { open_world } from '../../../test/world';

// Vitest runs hoisted code before the imports, so a module that reads window while loading finds
// an object.
vi.hoisted(() => vi.stubGlobal('window', {}));

import type { ApplicationVersion } from '@/lang/app/ApplicationVersion';
import type { AuthorValue } from '@/lang/contracts/values';
import { new_expression } from '@/lang/nodes';
import type { Expression } from './Expression';
import { is_static } from './static_values';

/** A source of values of the type that its property `type` names. */
const Value = { field_names: { type: {} }, get_ktype: (get: AuthorValue) => get('type') };

let app: ApplicationVersion;

/** The expression that an element stores as its text. */
function stored_text(text: AuthorValue): Expression {
  const element = { id: 'e1', type: 'Text', properties: { text } };
  const pages = { p1: { id: 'p1', name: 'p', type: 'Page', elements: { e1: element } } };
  // Each call replaces the shared app, so a later app.element() looks into the world opened last.
  app = open_world({ app: { pages }, definitions: { 'Datasource:Value': Value } });
  return app.element('e1')?.property('text') as Expression;
}

const source = (type: string, next?: AuthorValue) => ({
  type: 'Value',
  properties: { type },
  ...(next && { next }),
});
/**
 * Arguments are compared with undefined rather than tested for truth, so 0, false and null still
 * count as given.
 */
const operator = (name: string, args?: AuthorValue, next?: AuthorValue) => ({
  type: 'Message',
  name,
  ...(args !== undefined && { args }),
  ...(next && { next }),
});

// After the label come the stored value, the node's type, its evaluated type, whether it is
// static, and its static value. A part that must be evaluated doesn't fail the static read: it
// becomes null in a record and adds nothing to a text.
test.each([
  ['nothing', undefined, 'Empty', 'null', true, null],
  ['null', null, 'Empty', 'null', true, null],
  ['an emptied value', { type: 'Empty' }, 'Empty', 'null', true, null],
  ['a text without letters', '', 'string', 'text', true, ''],
  ['zero', 0, 'number', 'number', true, 0],
  ['no', false, 'boolean', 'sys.bool', true, false],
  ['a record', { width: 1, b: 'x' }, 'ObjectLiteral', 'null', true, { width: 1, b: 'x' }],
  ['a record that moves', { a: source('text') }, 'ObjectLiteral', 'null', false, { a: null }],
  [
    'a text of fixed parts',
    { type: 'TextExpression', entries: { 0: 'Hello ', 1: null, 2: 7 } },
    'TextExpression',
    'text',
    true,
    'Hello 7',
  ],
  [
    'a text with a part that moves',
    { type: 'TextExpression', entries: { 0: 'Hello ', 1: source('text') } },
    'TextExpression',
    'text',
    false,
    'Hello ',
  ],
  [
    'an address',
    { type: 'GeoAddress', val: 'u0n/Rome' },
    'GeoAddress',
    'geographic_address',
    true,
    'u0n/Rome',
  ],
  ['a data source', source('number'), 'Value', 'number', false, null],
])('%s is read as its kind', (_, stored, type, eval_type, fixed, value) => {
  const node = stored_text(stored);
  expect([node.type(), node.get_eval_value().id(), node.is_static()]).toEqual([
    type,
    eval_type,
    fixed,
  ]);
  expect(node.get_static()).toEqual(value);
});

test('a chain has the type of its last operator, and every argument on the way must fit', () => {
  const report = vi.fn();
  const sum_is_empty = stored_text(source('number', operator('plus', 3, operator('is_empty'))));
  expect(sum_is_empty.get_eval_value(report).id()).toBe('sys.bool');
  expect(report).not.toHaveBeenCalled();

  // Here 'three' is a text where plus wants a number, so the whole chain becomes null, although
  // is_empty at its end would give sys.bool on its own. The report also receives the offending
  // argument's node.
  const sum = stored_text(source('number', operator('plus', 'three', operator('is_empty'))));
  expect(sum.get_eval_value(report).id()).toBe('null');
  const [message, argument] = report.mock.calls[0] as [string, Expression];
  expect(message).toBe('This argument should be a number but right now it is a text');
  expect(argument.get_static()).toBe('three');
});

test('what no definition provides is named and does no harm', () => {
  const unknown_source = stored_text({ type: 'Weather', next: operator('sunny') });
  expect(unknown_source.get_tree_display()).toBe('[missing: Weather][Not found: sunny]');
  expect(unknown_source.get_eval_value().id()).toBe('null');
});

test.each([
  [true, '"yes"', '"yes"', 'yes'],
  ['Hi', '“Hi”', 'Hi', 'Hi'],
  [3, '3', '3', '3'],
])('the literal %s as authors see it', (stored, display, simple, tree) => {
  const node = stored_text(stored);
  expect([node.display(), node.display_simple(), node.get_tree_display()]).toEqual([
    display,
    simple,
    tree,
  ]);
});

test('an expression leads to what contains it, up to its element', () => {
  const text = stored_text({ type: 'TextExpression', entries: { 0: source('text') } });
  const part = text.find_expressions('Value')[0] as Expression;
  // The list runs from the inside out: the entries record, the text itself, then the element's
  // properties record. Records without a type count as ObjectLiteral.
  expect(part.parent_expressions().map((node) => node.type())).toEqual([
    'ObjectLiteral',
    'TextExpression',
    'ObjectLiteral',
  ]);
  // The search returns what the callback returned, here a path, and not the node it stopped at.
  const is_text = (node: Expression) => node.type() === 'TextExpression' && node.path();
  expect(part.safe_search_upwards(is_text)).toBe('pages.p1.elements.e1.properties.text');
  expect(part.safe_search_upwards(() => false)).toBe(false);
  expect(part.owner.id()).toBe('e1');
});

test('values nested beyond reason are left to evaluation', () => {
  let nested: AuthorValue = 'deep';
  for (let depth = 0; depth < 100_000; depth++) nested = { nested };
  // The innermost value is a plain text, yet the answer is false: the check stops at its depth
  // limit instead of recursing through 100,000 levels.
  expect(is_static(nested)).toBe(false);
});

test('a place has one expression node, whoever asks', () => {
  const text = stored_text('Hi');
  // toBe compares identity, so this fails if the place is given a second node.
  expect(app.element('e1')?.property('text')).toBe(text);
  expect(() => new_expression(text.json.child('elsewhere'), undefined)).toThrow(
    'expression created without owner',
  );
});
