/*
 * Checks that app data survive the way into the stored text and back, with long views parsed late,
 * and that incomplete texts are refused. Both tests share one sample, whose members fall on either
 * side of the length limit.
 */
import { expect, test, vi } from 'vitest';
import type { AppData } from '@/mobile/app_data';
import { from_stored_form, to_stored_form } from './stored_form';

/**
 * Comes to over 700 characters as JSON, above the 500 that earn a line of its own; the line breaks
 * in it are escaped, so they don't split that line.
 */
const view = (name: string) => ({ name, text: '„Zwölf“ 🐟\n'.repeat(60) });
/**
 * `__proto__` becomes an ordinary member only through JSON.parse; in an object literal it would
 * set the prototype.
 */
const data: AppData = {
  appjson: {
    _id: 'shop',
    app_version: 'live',
    // A name from outside may be any.
    mobile_views: JSON.parse(
      `{"b":${JSON.stringify(view('b'))},"tiny":{},"__proto__":${JSON.stringify(view('odd'))},"a":${JSON.stringify(view('a'))}}`,
    ),
    _index: { id_to_path: { b: 'mobile_views.b' }, none: null },
  },
  base_url: 'https://shop.example',
  kestro_run_derived: { '{"function_name":"PageByName"}': view('derived') },
};

test('stored app data are what they were, in the same order, and each view is read when asked for', () => {
  const stored = to_stored_form(data);
  const parse = vi.spyOn(JSON, 'parse');
  const read = from_stored_form(stored);
  const views = read.appjson.mobile_views as Record<string, unknown>;
  expect(Object.keys(views)).toEqual(['b', 'tiny', '__proto__', 'a']);
  const parsed_views = () => parse.mock.calls.filter(([text]) => text.includes('Zwölf'));
  expect(parsed_views()).toEqual([]);
  // The first read replaces the getter with its value, so the second gives the same object without
  // parsing again.
  expect(views.a).toBe(views.a);
  expect(parsed_views()).toHaveLength(1);
  parse.mockRestore();
  // Compared as text because toEqual would not notice a changed order of members.
  expect(JSON.stringify(read)).toBe(JSON.stringify(data));
});

test('what an older version has stored is read, and a text that was cut short is not', () => {
  expect(from_stored_form(JSON.stringify(data))).toEqual(data);
  const lines = to_stored_form(data).split('\n');
  // Ends with the text that lacks nothing but its final line break, which is refused too.
  for (let count = 1; count < lines.length; count++) {
    const cut = lines.slice(0, count).join('\n');
    expect(() => from_stored_form(cut)).toThrow(SyntaxError);
    expect(() => from_stored_form(`${cut}\n`.slice(0, -5))).toThrow(SyntaxError);
  }
});
