import { expect, test } from 'vitest';
import { extend, Lib, type LibObject, or_throw, set_global_lib, wait_for_lib } from './lib';

test('the lib is awaited, and seen with other answers for the length of one call', () => {
  const order: string[] = [];
  wait_for_lib(() => order.push('first'));
  wait_for_lib(() => order.push('second'));
  expect(Lib()).toBeUndefined();
  expect(or_throw).toThrow('No lib object');

  const lib = {
    appname: () => 'shop',
    app_version: () => 'live',
    bad_values_in_logs: [],
  } as unknown as LibObject;
  set_global_lib(lib);
  wait_for_lib(() => order.push('at once'));
  expect(order).toEqual(['first', 'second', 'at once']);

  const seen = extend({ app_version: 'test', bad_values_in_logs: ['a'] }, () =>
    extend({ appname: 'other' }, () => {
      const view = or_throw();
      return [view.appname(), view.app_version(), view.bad_values_in_logs];
    }),
  );
  expect(seen).toEqual(['other', 'test', ['a']]);
  const fail = () => {
    throw new Error('inside');
  };
  expect(() => extend({ appname: 'other' }, fail)).toThrow('inside');
  expect(Lib()).toBe(lib);
});
