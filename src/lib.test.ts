/*
 * Follows the lib through its states in a single test, because it is shared by the whole module
 * and each step builds on the one before: nothing installed, then installed, then seen through
 * nested views.
 */
import { expect, test } from 'vitest';
import { extend, Lib, type LibObject, or_throw, set_global_lib, wait_for_lib } from './lib';

test('the lib is awaited, and seen with other answers for the length of one call', () => {
  const order: string[] = [];
  wait_for_lib(() => order.push('first'));
  wait_for_lib(() => order.push('second'));
  expect(Lib()).toBeUndefined();
  expect(or_throw).toThrow('No lib object');

  const lib = { appname: () => 'shop', app_version: () => 'live', ip: '' } as LibObject;
  set_global_lib(lib);
  wait_for_lib(() => order.push('at once'));
  expect(order).toEqual(['first', 'second', 'at once']);

  const seen = extend({ app_version: 'test', ip: '192.0.2.1' }, () =>
    extend({ appname: 'other' }, () => {
      const view = or_throw();
      // Setting a member on the view reaches the installed lib through both layers, whereas the
      // overridden `ip` ends with the call.
      view.bad_values_in_logs = ['secret'];
      return [view.appname(), view.app_version(), view.ip];
    }),
  );
  expect(seen).toEqual(['other', 'test', '192.0.2.1']);
  expect([lib.bad_values_in_logs, lib.ip]).toEqual([['secret'], '']);
  const fail = () => {
    throw new Error('inside');
  };
  expect(() => extend({ appname: 'other' }, fail)).toThrow('inside');
  // The view is taken off even when the function throws.
  expect(Lib()).toBe(lib);
});
