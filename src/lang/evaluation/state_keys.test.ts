/*
 * These tests pin the keys down as exact text, since a changed character would name another value.
 * They cover empty slots, dates and functions among the properties, the order of search
 * constraints, and sources that give null or undefined instead of a key.
 */
import { expect, test } from 'vitest';
import { StaticObject } from '@/db/values/StaticObject';
import * as keys from './state_keys';

const noon = new Date(Date.UTC(2024, 0, 2, 12));

test('an operator is named by all that it is applied to', () => {
  // The absent prev and arg are written as null, absent properties as {}, and the absent
  // additional leaves two underscores in a row.
  expect(keys.Message({ message: 'is_empty', prior_ktype_id: 'text' })).toBe(
    'Message_null_is_empty_null_{}__text',
  );
  const key = keys.Message({
    prev: noon,
    message: 'plus_days',
    arg: [1, 'two'],
    properties: { later: () => 1, at: noon },
    additional: 'more',
    prior_ktype_id: 'date',
  });
  // Dates become milliseconds, here 1704196800000, and the function under later is dropped.
  expect(key).toBe(
    `Message_${noon.getTime()}_plus_days_[1,"two"]_{"at":${noon.getTime()}}_more_date`,
  );
});

test('a search has one key, whatever the order of its constraints', () => {
  const old = { key: 'age', constraint_type: 'greater than', value: 60 };
  const near = { key: 'place', constraint_type: 'geographic_search', value: { range: 5 } };
  const named = { key: 'name', constraint_type: 'equals', value: 'Ann' };
  const key = keys.Search('custom.person', { '0': old, '1': null, '2': near, '3': named }, []);
  expect(key).toBe(keys.Search('custom.person', { '0': named, '1': near, '2': old }, []));
  // What the phone can test by itself comes last.
  expect(JSON.parse(key.slice('Search_'.length))).toEqual({
    type: 'custom.person',
    constraints: [near, old, named],
    sorts_list: [],
  });
});

test('the present moment and what hangs on the place of evaluation have no key', () => {
  expect(keys.PageData('AppVersion')).toBe('PageData_AppVersion');
  expect(keys.PageData('Current Date/Time')).toBeNull();
  expect([keys.ThisElement(), keys.CurrentWorkflowItem()]).toEqual([undefined, null]);
});

test('equal values give equal keys', () => {
  // Each call builds a new object, so equal keys must come from the contents and not from
  // identity.
  const value = () => new StaticObject({ name: 'Ann' }, null as never, 'struct.person');
  expect(keys.ArbitraryText({ value: value() })).toBe(keys.ArbitraryText({ value: value() }));
});
