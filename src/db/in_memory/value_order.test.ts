/*
 * Checks the order of stored values: across kinds, within texts, between equal items, and when
 * Node loads the modules by itself.
 */
import { execFileSync } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';
import { compare_values, make_sort_comparer, sort_by } from './value_order';

/**
 * sort_by works in place, so the copy keeps the input as it was for the second direction.
 */
const sorted = (values: unknown[], descending?: boolean) =>
  sort_by([...values], [{ extract: (value) => value, descending }]);

test('values of all kinds have one order', () => {
  const day = new Date(3);
  const values = [null, 'b', [2], 10, true, undefined, '9', '10', '1a', day, false, Number.NaN, 2];
  // The date counts as its 3 milliseconds and stands between 2 and 10. Texts go by character, so
  // '10' comes before '9'.
  const ascending = [false, true, 2, day, 10, '10', '1a', '9', 'b'];
  const without_order = [[2], null, undefined, Number.NaN];
  expect(sorted(values)).toEqual([...ascending, ...without_order]);
  // Only values that have an order are reversed; the others stay at the end as they were.
  expect(sorted(values, true)).toEqual([...ascending.toReversed(), ...without_order]);
});

test('texts stand as in a dictionary, whatever marks they hold', () => {
  const names = ['ONeil B', "O'Neil", 'Öz', 'oneil', 'Onx', 'ONeil', 'a&b', 'ab'];
  expect(sorted(names)).toEqual(['a&b', 'ab', 'oneil', "O'Neil", 'ONeil', 'ONeil B', 'Onx', 'Öz']);
});

test('letters and digits stand as the collator of English has them', () => {
  const { compare } = new Intl.Collator('en-US');
  const parts = [
    '',
    'a',
    'B',
    'b',
    'A',
    'z',
    'Z',
    '0',
    '10',
    '9',
    'ab',
    'É',
    '\u212a',
    'k',
    '_',
    'ß',
  ];
  const texts = parts.flatMap((one) => parts.flatMap((two) => [one + two, `${one}k${two}`]));
  for (const a of texts) {
    const wrong = texts.filter((b) => compare_values(a, b) !== Math.sign(compare(a, b)));
    expect([a, wrong]).toEqual([a, []]);
  }
});

test('equal values leave it to the next sorting, then to the order that was', () => {
  const items = [
    { id: 1, name: 'e\u0301', age: 3 },
    { id: 2, name: '\u00e9', age: 5 },
    { id: 3, name: null, age: 9 },
    { id: 4, name: 'e\u0301', age: 5 },
  ];
  const by_name = { extract: ({ name }: (typeof items)[0]) => name };
  const by_age = { extract: ({ age }: (typeof items)[0]) => age, descending: true };
  // The two spellings of é are equal, so age decides between 1, 2 and 4. Items 2 and 4 are both 5
  // and keep their order; the missing name goes last.
  expect(sort_by([...items], [by_name, by_age]).map(({ id }) => id)).toEqual([2, 4, 1, 3]);
  // The next comparer gives the age, which is above 0, so a tie shows as a positive result. Item 3
  // is positive because its name is missing.
  const comparer = make_sort_comparer<(typeof items)[0]>(by_name.extract, false, (a) => a.age);
  expect(items.map((item) => comparer(item, items[1] as never) > 0)).toEqual([
    true,
    true,
    true,
    true,
  ]);
  expect(compare_values(undefined, null)).toBe(0);
});

test("the app's server runs the same rules in plain Node", () => {
  const modules = ['./value_order.ts', '../search_constraint_defs.ts'].map((file) =>
    JSON.stringify(fileURLToPath(new URL(file, import.meta.url))),
  );
  // The second module only has to load. Without its mark the first name is oneil, which stands
  // before onx, hence -1.
  const script = `Promise.all([${modules.map((file) => `import(${file})`)}]).then(([order]) =>
    console.log(order.locale_compare("O'Neil", 'Onx')))`;
  expect(execFileSync('node', ['-e', script], { encoding: 'utf8' })).toBe('-1\n');
});
