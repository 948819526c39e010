/*
 * Checks tables whose entries are made by a getter on first need, and copies of them that can be
 * written to separately.
 */
import { expect, test, vi } from 'vitest';
import { on_demand, own_table } from './on_demand';

test('an entry is got when it is asked for, and may be replaced', () => {
  const [early, late] = [vi.fn(() => 'early'), vi.fn(() => 'late')];
  const table = on_demand({ early, late });
  expect(Object.keys(table)).toEqual(['early', 'late']);
  expect(table.early).toBe('early');
  table.early = 'another';
  expect({ ...table, late: 0 }).toMatchObject({ early: 'another' });
  // Only the first read called it; the spread found the replacement.
  expect(early).toHaveBeenCalledOnce();
});

test('whoever writes into a table of his own changes no other', () => {
  const get = vi.fn(() => 'react');
  const table = on_demand({ react: get, other: get });
  const [mine, yours] = [own_table(table), own_table(table)];
  mine.react = 'mine';
  mine.more = 'more';
  expect(Object.keys(yours)).toEqual(['react', 'other']);
  // Neither copying, writing nor listing the keys may call a getter.
  expect(get).not.toHaveBeenCalled();
  expect([mine.react, yours.react, table.react]).toEqual(['mine', 'react', 'react']);
});
