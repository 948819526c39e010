import { beforeAll, expect, test } from 'vitest';
import * as ktypes from '@/lang/ktypes';
import { install_test_lib, type OperatorCase, operate } from '../../../../test/data_types';

beforeAll(() => {
  install_test_lib();
});

const shared: OperatorCase[] = [
  ['and_', 'YES', true, true],
  ['and_', null, true, null],
  ['and_', false, true, false],
  ['or_', 'yes', null, true],
  ['or_', false, null, null],
  ['or_', null, 'no', false],
  ['format_boolean', true, null, 'yes'],
  ['format_boolean', true, { formatting_for_true: null }, ''],
  ['format_boolean', null, { formatting_for_false: 'off' }, 'off'],
  ['format_boolean_number', true, null, 1],
  ['is_contained_by_list', true, ['yes'], true],
];

test.each<[type: string, ...OperatorCase]>([
  ...shared.map((one): [string, ...OperatorCase] => ['boolean', ...one]),
  ...shared.map((one): [string, ...OperatorCase] => ['sys.bool', ...one]),
  ['boolean', 'is_true', null, null, null],
  ['boolean', 'is_false', null, null, true],
  ['boolean', 'not_equals', null, false, true],
  ['boolean', 'format_json_encode', 'no', null, 'false'],
])('%s: %s of %j with %j', (type, operator, value, given, result) => {
  expect(operate(type, operator, value, given)).toEqual(result);
});

test('a condition leaves out what can not change its result', () => {
  const skips = (operator: string) =>
    [true, 'no', null].map(
      ktypes.get('sys.bool').get_message(operator).can_shortcircuit_args() as never,
    );
  expect(skips('and_')).toEqual([false, true, true]);
  expect(skips('or_')).toEqual([true, false, false]);
  expect(ktypes.get('boolean').get_message('and_').can_shortcircuit_args()).toBeNull();
});

test('yes and no in the words of the app', () => {
  const type = ktypes.get('boolean');
  expect(
    ['OUI', 'non', 'yes', 'maybe', true].map((text) => type.from_human(text as string)),
  ).toEqual([true, false, true, null, true]);
  expect([true, 'false', 1].map((value) => type.runmode_display(value))).toEqual([
    'Oui',
    'Non',
    '',
  ]);
  expect(type.export_to_string(null)).toBe(false);
  expect(type.export_to_string(true, { booleans_yes_no: true })).toBe('Oui');
});
