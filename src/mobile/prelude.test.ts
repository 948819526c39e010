/*
 * Checks two globals that the prelude installs: the key-value store and the listener for
 * connection news. Importing the prelude is what installs them, and a mocked reachability module
 * lets the test report a connection itself.
 */
import { beforeAll, expect, test, vi } from 'vitest';

let report: (is_connected: boolean | null) => void;

// The mock is hoisted above `let report`, but its factory runs at the import in `beforeAll`, when
// that variable exists.
vi.mock('@/platform/reachability', () => {
  const listeners: Array<typeof report> = [];
  report = (is_connected) => listeners.forEach((listener) => void listener(is_connected));
  return { on_connection_report: (listener: typeof report) => listeners.push(listener) };
});

beforeAll(() => import('./prelude'));

test('the store answers by operation', () => {
  local_storage_fallback('set', 'a "quoted\\" key', 'one');
  expect(local_storage_fallback('get', 'a "quoted\\" key')).toBe('one');
  expect(local_storage_fallback('allKeys')).toEqual(['a "quoted\\" key']);
  local_storage_fallback('remove', 'a "quoted\\" key');
  expect(local_storage_fallback('get', 'a "quoted\\" key')).toBeUndefined();
  // Operations are looked up in a Map, so a name that plain objects inherit finds nothing.
  expect(local_storage_fallback('constructor' as 'get', 'a')).toBeUndefined();
});

test('every report of the connection reaches the listeners of its kind', () => {
  const heard: string[] = [];
  addEventListener('online', () => heard.push('first'));
  addEventListener('online', () => heard.push('second'));
  addEventListener('offline', () => heard.push('offline'));
  addEventListener('resize', () => heard.push('never'));
  // `null` equals neither true nor false, so it calls nobody.
  for (const is_connected of [true, true, null, false]) report(is_connected);
  expect(heard).toEqual(['first', 'second', 'first', 'second', 'offline']);
});
