/*
 * Builders are fetched by constraint type, as the map keys them, and the conditions they return
 * are compared with literal ones. The stub library set before each test reads `language` when it
 * is called, so a test picks its language by assigning that variable.
 */
import { beforeEach, expect, test } from 'vitest';
import { set_global_lib } from '@/lib';
import { all_postgres_constraints } from './postgres_constraints';

/**
 * The table of languages reassigns this and nothing sets it back, so a test that counts on French
 * has to run before that table.
 */
let language = 'fr_fr';
beforeEach(() => {
  set_global_lib({
    app_language: () => language,
    app: () => ({ get_oauth_providers: () => ['wave'] }),
  } as never);
});

const build = (type: string, column: string, value?: unknown, ktype_id?: string) =>
  all_postgres_constraints.get(type)?.(column, value, null, ktype_id);
/**
 * Can be named in two ways: the `_id` column gets 'a', other columns get the reference.
 */
const thing = { _id: () => 'a', dehydrate: () => '1348695171700984260__LOOKUP__a' };
const paris = { lat: 48.85, lng: 2.35 };

test.each<[string, string, unknown, unknown]>([
  ['equals', 'pages', 5, { n: 'equals', v: 5 }],
  ['equals', 'pages', null, { n: 'is_empty' }],
  ['not equal', 'pages', null, { n: 'is_not_empty' }],
  ['equals', '_id', thing, { n: 'equals', v: 'a' }],
  ['equals', 'sequel', thing, { n: 'equals', v: thing.dehydrate() }],
  ['equals', 'finished', false, { n: 'equals', v: false }],
  ['not true', 'finished', undefined, { n: 'not_equals', v: true }],
  ['in', '_id', [null, thing], { n: 'in', v: ['a'] }],
  ['in', 'tags', [], false],
  ['not in', 'tags', [], null],
  ['contains', 'tags', null, false],
  ['not contains', 'tags', null, null],
  ['greater than', 'pages', 0, { n: 'greater_than', v: 0 }],
  ['greater than', 'pages', null, null],
  ['range_overlaps', 'on', null, false],
  ['text contains', 'title', 'mer', { n: 'contains', v: { language: 'french', query: 'mer' } }],
  ['geographic_search', 'at', { range: 2 }, null],
  [
    'geographic_search',
    'at',
    { range: 2, origin_address: paris },
    { n: 'within', v: { lon: 2.35, lat: 48.85, meters: 3218.688 } },
  ],
  [
    'geographic_search',
    'at',
    { unit: 'km', origin_address: paris },
    { n: 'within', v: { lon: 2.35, lat: 48.85, meters: 1000 } },
  ],
])('"%s" on %s with %j becomes %j', (type, column, value, node) => {
  // Null and false are compared as they are; a node gets its `t` and column here. Two miles become
  // 2 * 1609.344 = 3218.688 meters, and a missing range counts as 1, hence 1000 meters for 'km'.
  expect(build(type, column, value)).toEqual(node && { t: 'C', c: column, ...(node as object) });
});

test('an e-mail address is looked for in all accounts of a user, in small letters', () => {
  const tests = ['email', 'wave'].map((account) => ({
    t: 'C',
    c: `authentication.${account}.email`,
    n: 'equals',
    v: 'ann@example.com',
  }));
  expect(build('email_equals', '', 'Ann@Example.com')).toEqual({ t: 'O', a: tests });
  expect(build('email_equals', '', 5)).toBe(false);
});

// 'french' is already a name and passes through. Plain objects inherit 'constructor', so a lookup
// that went beyond own properties would find it in the table of languages.
test.each([
  ['french', 'french'],
  ['eo', 'simple'],
  ['constructor', 'simple'],
])('an app in "%s" searches %s texts', (app_language, name) => {
  language = app_language;
  expect(build('contains_all_fields', '', 'x')).toMatchObject({ c: '_all', v: { language: name } });
});

// An absent list or text would be answered before any check, so these rows carry values.
test.each([
  ['contains', 5, 'number', 'Contains constraint on non-array'],
  ['in', [5], 'list.number', 'Operand should not be a list'],
  ['text contains string', 5, 'text', 'Constraint value should be a text or null type'],
])('"%s" with %j on a column of type %s is refused', (type, value, ktype_id, message) => {
  expect(() => build(type, 'column', value, ktype_id)).toThrow(message);
});
