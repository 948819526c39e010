/*
 * Checks how the ways of remembering a result differ: by object, by first argument, by reactive
 * data, or not at all in the editor. Mocks count the computations, and the wrapped methods sit on
 * fresh objects, because the plain wrappers keep what they know on `this`.
 */
import { expect, test, vi } from 'vitest';
import { set_global_lib } from '@/lib';
import { lib_of } from '../../../test/lib';
import { Box } from './async/autorun';

// Hoisted code runs before the imports, so the modules load with a `window` present; run_cache
// asks on_client() already when it wraps.
vi.hoisted(() => vi.stubGlobal('window', {}));
const { cached, run_cache, run_cache_1_param, standalone } = await import('./cached');

const with_method = (method: (argument?: string) => unknown) => ({ method });

test('a method is computed once per object, whatever it gives; a failure is tried again', () => {
  const compute = vi.fn().mockImplementationOnce(() => {
    throw new Error('loading');
  });
  const method = run_cache('method', compute);
  const [one, other] = [with_method(method), with_method(method)];
  expect(() => one.method()).toThrow('loading');
  // The stored key counts, not the value, so undefined is remembered too. The three computations
  // are the throw, the retry on `one` and the first call on `other`.
  expect([one.method(), one.method(), other.method()]).toEqual([undefined, undefined, undefined]);
  expect(compute).toHaveBeenCalledTimes(3);
});

test('with an argument it is computed once for each, but for those that give nothing', () => {
  const compute = vi.fn((argument?: string) => (argument === 'none' ? null : `${argument}!`));
  const object = with_method(run_cache_1_param('method', compute));
  // In a plain object `constructor` would hit an inherited member; null counts as missing, so
  // 'none' computes twice.
  const names = ['a', 'a', 'constructor', 'none', 'none'];
  expect(names.map((name) => object.method(name))).toEqual([
    'a!',
    'a!',
    'constructor!',
    null,
    null,
  ]);
  expect(compute.mock.calls.flat()).toEqual(['a', 'constructor', 'none', 'none']);
});

test('in the editor every call computes', () => {
  // The lib is asked at an object's first call and the choice stays on that object, so this must
  // come before `method('a')`.
  set_global_lib(lib_of({ is_edit_mode: () => true }));
  const compute = vi.fn(() => 1);
  const object = with_method(run_cache_1_param('method', compute));
  object.method('a');
  object.method('a');
  expect(compute).toHaveBeenCalledTimes(2);
});

test('a reactive result follows what it was made of', () => {
  const price = Box(2);
  const object = with_method(cached({ type: 'autorun' })('method', () => price() * 10));
  expect(object.method()).toBe(20);
  price(3);
  expect(object.method()).toBe(30);
});

test('a function remembers its first call', () => {
  const compute = vi.fn(() => ({}));
  const read = standalone({ type: 'run' }, compute);
  expect(read()).toBe(read());
});

test('options that mean nothing are refused when the class is defined', () => {
  // The key `run 2` matches no wrapper, and cached() throws before it is given a method.
  expect(() => cached({ type: 'run', parameters: 2 })).toThrow('Unsupported cache options');
  expect(() => cached({} as never)).toThrow('Unsupported cache options');
});
