import { expect, test, vi } from 'vitest';
import type { AppData } from '@/mobile/app_data';
import { from_stored_form, to_stored_form } from './stored_form';

const view = (name: string) => ({ name, text: '„Zwölf“ 🐟\n'.repeat(60) });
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
  expect(views.a).toBe(views.a);
  expect(parsed_views()).toHaveLength(1);
  parse.mockRestore();
  expect(JSON.stringify(read)).toBe(JSON.stringify(data));
  // Whoever knows nothing of the parts reads the same.
  expect(JSON.parse(stored)).toMatchObject(data);
});

test('what an older version has stored is read, and a text that was cut short is not', () => {
  expect(from_stored_form(JSON.stringify(data))).toEqual(data);
  expect(() => from_stored_form(to_stored_form(data).slice(0, -1))).toThrow(SyntaxError);
});

test('of the places of all ids a start reads those that it asks for', () => {
  const names = ['__proto__', '17', 'Zoë', ...Array.from({ length: 2000 }, (_, at) => `cm${at}"`)];
  const id_to_path = Object.fromEntries(names.map((name) => [name, `%mv.${name}`]));
  const appjson = { ...data.appjson, _index: { id_to_path } };
  const stored = to_stored_form({ ...data, appjson });
  expect(JSON.parse(stored)).toMatchObject({ appjson });
  const parse = vi.spyOn(JSON, 'parse');
  const { _index } = from_stored_form(stored).appjson as typeof appjson;
  const found = ['cm0"', 'cm1999"', '17', 'Zoë', '__proto__'].map(
    (name) => _index.id_to_path[name],
  );
  expect(found).toEqual(['%mv.cm0"', '%mv.cm1999"', '%mv.17', '%mv.Zoë', '%mv.__proto__']);
  for (const name of ['cm2000"', '', 'toString']) expect(name in _index.id_to_path).toBe(false);
  expect(Math.max(...parse.mock.calls.map(([text]) => text.length))).toBeLessThan(
    stored.length / 5,
  );
  parse.mockRestore();
  expect({ ..._index.id_to_path }).toEqual(id_to_path);
});
