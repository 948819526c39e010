import { expect, test, vi } from 'vitest';
import { on_demand } from './on_demand';

test('an entry is got when it is asked for, and may be replaced', () => {
  const [early, late] = [vi.fn(() => 'early'), vi.fn(() => 'late')];
  const table = on_demand({ early, late });
  expect(Object.keys(table)).toEqual(['early', 'late']);
  expect(table.early).toBe('early');
  table.early = 'another';
  expect({ ...table, late: 0 }).toMatchObject({ early: 'another' });
  expect(early).toHaveBeenCalledOnce();
});
