/*
 * Checks which module a path leads to; registrations stay between the steps, so their order
 * counts.
 */
import { expect, test } from 'vitest';
import { safe_register, safe_register_on_demand, safe_require } from './safe_require';

test('of modules by the same path counts the one that was offered last', () => {
  safe_register_on_demand(() => ({ './both': () => 'phone', './shared': () => 'shared' }));
  safe_register_on_demand(() => ({ './both': () => 'page' }));
  expect([safe_require('./both'), safe_require('./shared')]).toEqual(['page', 'shared']);
  safe_register('./both', 'own');
  expect(safe_require('./both')).toBe('own');
  // Table objects inherit toString, but only their own paths count.
  expect(() => safe_require('toString')).toThrow('could not find module: toString');
});
