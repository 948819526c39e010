/*
 * Pins down which child names a stored value offers, and that escaped keys survive a round trip.
 * Each row of the table sends one stored value through raw_to_child_names, and the last test runs
 * the two key functions against each other.
 */
import { expect, test } from 'vitest';
import { escape_app_json_key, raw_to_child_names, unescape_app_json_key } from './json_keys';

// Positions 0 and 300 stay plain keys because 300 is not below 100 times the two keys.
test.each([
  ['a list with a gap has a place for it', { 0: 'a', 2: 'b' }, ['0', '1', '2']],
  ['positions count from 0', { 10: 'a', 9: 'b' }, [...Array(11).keys()].map(String)],
  ['far apart, positions are plain keys', { 0: 'a', 300: 'b' }, ['0', '300']],
  ['a list has no negative places', { '-1': 'a', 0: 'b' }, ['0']],
  ['without a position, negative keys count', { '-2': 'a', '-1': 'b' }, ['-1', '-2']],
  ['other ways to write a number are keys', { '07': 'a', 1: 'b' }, ['07', '1']],
  ['keys are sorted as stored', { b: 1, a: 2, '%x': 3 }, ['%x', 'a', 'b']],
  ['markers and absent members are no places', { a: 1, b: undefined, length: 2 }, ['a']],
  ['an array', ['x', 'y'], ['0', '1']],
  ['an empty record', {}, []],
  ['a text', 'text', []],
  ['null', null, []],
])('child names: %s', (_, stored, names) => {
  expect(raw_to_child_names(stored)).toEqual(names);
});

test('an escaped key has no character that paths use, and reads back', () => {
  expect(escape_app_json_key('a.b^c')).toBe('a^{p1}b^{c1}c');
  // A key that already looks escaped must survive: '^{c1}{p1}' is stored as '^{c1}{c1}{p1}', and
  // one pass back restores it.
  for (const key of ['a.b^c', 'a^{p1}', '^{c1}{p1}', '...']) {
    expect(escape_app_json_key(key)).not.toContain('.');
    expect(unescape_app_json_key(escape_app_json_key(key))).toBe(key);
  }
});
