/*
 * Stubs the global table of derived results and checks that `get` finds an entry by name and
 * arguments together.
 */
import { afterEach, expect, test, vi } from 'vitest';
import * as derived from './derived';

afterEach(() => vi.unstubAllGlobals());

test('a result is found by its function and arguments, and refused when it is not shipped', () => {
  vi.stubGlobal('kestro_run_derived', {
    '{"function_name":"APIWFByName","args":[]}': { a: 1 },
    '{"function_name":"APIWFByName","args":[true]}': { b: 2 },
    '{"function_name":"PageByName","args":[]}': '',
  });
  expect(derived.get('APIWFByName').content()).toEqual({ a: 1 });
  expect(derived.get('APIWFByName', true).content()).toEqual({ b: 2 });
  expect(() => derived.get('PageByName')).toThrow('Derived not included in package');
  // With no table at all `get` falls back to an empty object, so the same error comes and not a
  // TypeError.
  vi.stubGlobal('kestro_run_derived', undefined);
  expect(() => derived.get('APIWFByName')).toThrow('Derived not included in package');
});
