/*
 * Checks that sets made while the app runs are logged once for each place in the code, and nested
 * ones not at all.
 */
import { beforeEach, expect, test, vi } from 'vitest';

vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));

import * as logger from '@/logger';
import { handle_unexpected_set_creation } from './get_set_logging';

vi.mock('@/logger', () => ({ info: vi.fn() }));
beforeEach(() => void vi.stubEnv('VITEST_WORKER_ID', ''));

const make = <T>(set_name: string, create: () => T) =>
  handle_unexpected_set_creation(create, { set_name, allow_logging: true });

test('a set made while the app runs is logged once for each place, without what it makes itself', () => {
  // Both rounds call from the same place, so the second adds nothing; Inner is made while Outer
  // still runs.
  for (let time = 0; time < 2; time++) expect(make('Outer', () => make('Inner', () => 5))).toBe(5);
  const names = () => vi.mocked(logger.info).mock.calls.map(([, data]) => data?.set_name);
  expect(names()).toEqual(['Outer']);
  const fails = () => {
    throw new Error('no');
  };
  // The count of running sets must fall even after a throw, or Next would pass as nested and go
  // unlogged.
  expect(() => make('Failing', fails)).toThrow('no');
  make('Next', () => {});
  expect(names()).toEqual(['Outer', 'Failing', 'Next']);
});
