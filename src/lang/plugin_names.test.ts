/*
 * Pins down that a type name splits at its first separator with the rest left whole, and that an
 * id loses its testing suffix.
 */
import { expect, test } from 'vitest';
import { get_plugin_and_type, get_plugin_id } from './plugin_names';

test.each([
  ['abc-def-ghi', ['abc', 'def-ghi']],
  ['abc', [null, 'abc']],
  ['', [null, null]],
  [undefined, [null, null]],
])('the type name %j names a plugin and its type', (name, parts) => {
  expect(get_plugin_and_type(name)).toEqual(parts);
});

test('a plugin that is being tested keeps its id', () => {
  expect(['x_current_y', 'x'].map(get_plugin_id)).toEqual(['x', 'x']);
});
