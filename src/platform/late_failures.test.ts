/*
 * Evaluates Metro's own module runtime against a scope object made here, registers a module whose
 * factory throws, and checks that the error reaches the caller while the fatal handler stays
 * silent.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { expect, test, vi } from 'vitest';
import { throw_to_who_asks } from './late_failures';

const metro = createRequire(import.meta.url).resolve('metro-runtime/src/polyfills/require.js');

test('a module that fails when it is asked for late fails for the one who asks, not for the app', () => {
  vi.stubGlobal('__DEV__', false);
  const reportFatalError = vi.fn();
  const ErrorUtils = { reportFatalError };
  const scope = { ErrorUtils } as typeof globalThis & {
    __d(factory: () => void, id: number, dependencies: number[]): void;
    __r(id: number): unknown;
    ErrorUtils: typeof ErrorUtils;
  };
  const run = new Function(
    'global',
    '__DEV__',
    '__METRO_GLOBAL_PREFIX__',
    readFileSync(metro, 'utf8'),
  );
  run(scope, false, '');
  const fails = () => {
    throw new Error('This phone has no maps');
  };
  scope.__d(fails, 1, []);
  // This comes after the runtime has run, since without `__r` on the scope the function returns at
  // once.
  throw_to_who_asks(scope);
  expect(() => scope.__r(1)).toThrow('This phone has no maps');
  expect(reportFatalError).not.toHaveBeenCalled();
  expect(scope.ErrorUtils).toBe(ErrorUtils);
});
