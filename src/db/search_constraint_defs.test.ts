/*
 * Checks the predicates of search_constraint_defs against a table of stored values. Each row gives
 * a constraint type, an operand, values that must pass and values that must not; a single
 * parameterised test builds the predicate from the operand and runs both lists through it. A last
 * test compares the names in search_constraints with the keys of the predicates, so that a type
 * added there alone fails.
 */
import { expect, test } from 'vitest';
import { HYDRATE_STRING } from '@/constants/hydration';
import { all_search_constraints } from './search_constraint_defs';
import { all } from './search_constraints';

/**
 * Rows use this id bare, behind HYDRATE_STRING, and as `2${thing}`. The last ends with the same
 * characters but is another id, so comparing the ends of the texts is not enough.
 */
const thing = '1700000000000x100000000000000000';
const paris = { lat: 48.8566, lng: 2.3522, address: 'Paris' };
const versailles = { lat: 48.8049, lng: 2.1204, address: 'Versailles' };
/**
 * Left out, range and unit fall back to 1 mile, about 1609 m: from Paris, latitude 48.87 is some
 * 1490 m away and passes, while 48.872 is some 1710 m away and fails.
 */
const around = (range?: number, unit?: string) => ({ origin_address: paris, range, unit });
const dog_and_bone = 'The dog, "Rex", buried 3 bones';

/**
 * Null among the passing values is deliberate: negated types let missing values through, and so do
 * comparisons without an operand.
 */
const cases: [type: string, operand: unknown, passing: unknown[], failing: unknown[]][] = [
  ['equals', 5, [5], [6, '5', null]],
  ['equals', HYDRATE_STRING + thing, [thing, HYDRATE_STRING + thing], [`2${thing}`, null]],
  ['equals', paris, [{ lat: 48.8566, lng: 2.3522 }], [versailles]],
  ['equals', null, [null, undefined, '', []], [0, false, 'a']],
  ['not equal', 'a', ['A', null], ['a']],
  ['not equal', undefined, [0, 'a'], [null, '']],
  ['is_empty', null, [null, undefined, '', []], [0, false, ['a']]],
  ['not empty', null, [0, false, ['a']], [null, undefined, '', []]],
  ['not true', undefined, [false, null], [true]],
  ['is_false', undefined, [false], [true, null]],
  ['in', ['a', null], ['a'], ['b', null]],
  ['in', [], [], ['a', null]],
  ['not in', ['a', null], ['b', null], ['a']],
  ['not in', [], ['a', null], []],
  [
    'in',
    [5, paris, HYDRATE_STRING + thing],
    [5, { ...paris, address: '' }, thing],
    ['5', versailles],
  ],
  ['contains', 'a', [['b', 'a']], [['b'], 'a', null]],
  ['contains', null, [], [['a'], [null]]],
  ['not contains', 'a', [['b'], null], [['a']]],
  ['not contains', null, [['a'], null], []],
  ['greater than', 5, [6], [5, 4, null, '6']],
  ['gte', 5, [6, 5], [4, null]],
  ['less than', '2x', ['1x'], ['3x', null]],
  ['lte', null, [1, null], []],
  ['text contains string', 'dog', [dog_and_bone], ['Dog', null]],
  ['not text contains string', 'dog', ['cat', null], [dog_and_bone]],
  ['text contains', 'Bones DOG', [dog_and_bone], ['dog', 'dogs bones', null]],
  ['text contains', '?!', [], [dog_and_bone]],
  ['not text contains', 'bones', ['bone', null], [dog_and_bone]],
  ['prefix_search', 'the bur', [dog_and_bone], ['bury them', null]],
  ['prefix_search', 'dog the dog', [dog_and_bone], ['dog, then']],
  ['text contains', '東京', ['東京タワー', '新東京'], ['京都']],
  ['prefix_search', '東京 タ', ['東京タワー'], ['東京']],
  ['contains_all_fields', 'name', ['{"a":"His name"}'], ['{"name_text":"Rex"}']],
  ['contains_all_fields', 'lookup', [], [JSON.stringify({ a: HYDRATE_STRING + thing })]],
  ['contains_all_fields', 'rex bones', [JSON.stringify({ a: 'Of\nbones', b: ['Rex'] })], ['{}']],
  ['geographic_search', around(20, 'km'), [versailles, paris], [{ lat: 49.1, lng: 2.35 }, null]],
  ['geographic_search', around(), [{ lat: 48.87, lng: 2.3522 }], [{ lat: 48.872, lng: 2.3522 }]],
  ['geographic_search', {}, [versailles, null], []],
  ['range_contains', [2, 3], [[1, 3]], [[2.5, 4], [], null]],
  ['range_contains_point', 2, [[1, 2]], [[3, 4]]],
  ['range_contained_by', [1, 5], [[2, 3]], [[2, 6]]],
  ['range_overlaps', [1, 5], [[5, 6]], [[6, 7]]],
  ['range_greater_than', [1, 5], [[6, 7]], [[5, 7]]],
  ['range_less_than_point', 5, [[1, 4]], [[1, 5]]],
  ['range_overlaps', [], [], [[1, 2]]],
  ['email_equals', 'Ann@Example.com', ['ann@example.COM'], ['ann@example.co', null]],
  ['email_contains_string', 'EXAMPLE', ['ann@example.com'], ['ann@other.com', undefined]],
  ['email_equals', null, [], [null, 'ann@example.com']],
];

test.each(cases)('%s %j', (type, operand, passing, failing) => {
  // An unknown type fails here by name, not later as a call of undefined. The predicate is built
  // once and then used for all values of the row.
  const passes = all_search_constraints.get(type)?.(operand) ?? expect.fail();
  // Comparing the filtered list with an empty one makes a failure show the values that were judged
  // wrongly.
  expect(passing.filter((stored) => !passes(stored))).toEqual([]);
  expect(failing.filter(passes)).toEqual([]);
});

// This holds in one direction only: 'return_empty_set' has a predicate but is not in all(), since
// only the resolvers produce it.
test('each type that a search can carry has its test', () => {
  expect(all().filter(({ name }) => !all_search_constraints.has(name))).toEqual([]);
});
