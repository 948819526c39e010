/*
 * Installs the handler on stubbed engine globals, then plays the engine: it calls what was
 * registered, with errors of different origin. Where each one ends up is read from the mocked
 * `ownerError`, the stubbed former handler `end_runtime` and the collected log messages.
 */
import { expect, test, vi } from 'vitest';
import { register_logger } from '@/logger';
import { OwnerError, UnexpectedError } from '@/u/shared/errors';
import { install_global_error_handler } from './global_error_handler';
import { ownerError } from './native_host';

vi.mock('./native_host', () => ({ ownerError: vi.fn() }));

test('an uncaught error is logged, and told to whom it concerns', () => {
  let handler: (error: unknown, is_fatal?: boolean) => void = () => {};
  const end_runtime = vi.fn();
  vi.stubGlobal('ErrorUtils', {
    getGlobalHandler: () => end_runtime,
    setGlobalHandler: (given: typeof handler) => {
      handler = given;
    },
  });
  const logged: unknown[] = [];
  register_logger({ log: (_level, message) => logged.push(message) });
  install_global_error_handler();

  handler(new Error('ordinary'));
  handler(new OwnerError('for the owner'), true);
  expect(end_runtime).not.toHaveBeenCalled();
  expect(ownerError).toHaveBeenCalledExactlyOnceWith('for the owner', true);

  const late = new Error('from a button of the plugin');
  // The stack frame is what ties this error to a plugin. Though it is reported as fatal, the owner
  // is told `false` and the runtime goes on.
  late.stack += '\n    at onPress (PLUGIN_stars/Stars-component.js:3:1)';
  handler(late, true);
  expect(end_runtime).not.toHaveBeenCalled();
  expect(ownerError).toHaveBeenLastCalledWith('plugin evaluation error', false);

  handler('thrown', true);
  expect(end_runtime).toHaveBeenCalledExactlyOnceWith(expect.any(UnexpectedError), true);
  // One entry each for the first three errors, and two for the thrown string: the error made from
  // it and the fatal one that wraps it.
  expect(logged).toHaveLength(5);
  expect(logged).toContain('Fatal mobile error');
});

test('what fails in a promise that nobody waits for is told like any other failure', () => {
  const end_runtime = vi.fn();
  vi.stubGlobal('ErrorUtils', { getGlobalHandler: () => end_runtime, setGlobalHandler() {} });
  const enablePromiseRejectionTracker = vi.fn();
  vi.stubGlobal('HermesInternal', { enablePromiseRejectionTracker });
  install_global_error_handler();
  const [[{ onUnhandled }]] = enablePromiseRejectionTracker.mock.calls as [
    [{ onUnhandled(id: number, thrown: unknown): void }],
  ];
  // A rejection comes without a fatal flag, so the default `false` reaches the owner.
  onUnhandled(1, new OwnerError('lost'));
  expect(ownerError).toHaveBeenLastCalledWith('lost', false);
  expect(end_runtime).not.toHaveBeenCalled();
});
