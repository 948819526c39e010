/*
 * Checks how the factory finds makers by name and what it hands to them. The tests share one
 * factory, which getLibFactory keeps for the module, so each registers names of its own.
 */
import { expect, test, vi } from 'vitest';
import { DefaultLib, getLibFactory, getNamedLib } from './lib_factory';

test('lib objects are made by name, each call a new one', () => {
  const factory = getLibFactory();
  // This must come before the registration below, while the name is still unknown.
  expect(() => getNamedLib('default')).toThrow('No lib creator registered for default');
  factory.registerLibCreator('default', () => ({ ip: 'first' }));
  // A second creator under the same name takes the place of the first.
  factory.registerLibCreator('default', () => ({ ip: 'second' }));
  expect(DefaultLib.get().ip).toBe('second');
  expect(DefaultLib.get()).not.toBe(DefaultLib.get());
  expect(() => factory.getPartialLib('default')).toThrow('No lib extender registered for default');
});

test('an app given as one record is taken apart', () => {
  const creator = vi.fn(() => ({}));
  getLibFactory().registerLibCreator('app', creator);
  const parameters = { appname: { appname: 'shop', app_version: 'test', temp_db: null }, other: 1 };
  getNamedLib('app', parameters);
  const flat = { appname: 'shop', app_version: 'test', temp_db: null, other: 1 };
  expect(creator).toHaveBeenCalledWith(flat);
  // The caller's own record is changed, too: the members of the app overwrite appname and join
  // other in the same object.
  expect(parameters).toEqual(flat);
});

test('a caller gets a whole lib or an extension', () => {
  const factory = getLibFactory();
  const whole = {};
  const part = {};
  factory.registerLibCreator(
    'two',
    () => whole,
    () => part,
  );
  const fn = () => 'done';
  const hand_over = vi.fn((_: object, call: typeof fn) => call());
  // With a wither the creator's lib is handed over, with an extender the extender's; the result of
  // hand_over comes back unchanged.
  expect(factory.libCaller({ libName: 'two', fn, wither: hand_over })).toBe('done');
  expect(factory.libCaller({ libName: 'two', fn, extender: hand_over })).toBe('done');
  expect(hand_over.mock.calls[0]?.[0]).toBe(whole);
  expect(hand_over.mock.calls[1]?.[0]).toBe(part);
});
