import { expect, test } from 'vitest';
import type { ElementRecord } from './element_records';
import { createSwipeActionJSON, new_section_list } from './list_scaffolds';

const all = (record: ElementRecord): ElementRecord[] => [
  record,
  ...Object.values(record.elements ?? {}).flatMap(all),
];

test('every new list has a header and an item of its own', () => {
  const lists = [new_section_list(), new_section_list()].flatMap(all);
  const types = ['SectionList', 'SectionHeader', 'Text', 'VerticalListItem', 'Text'];
  expect(lists.map(({ type }) => type)).toEqual([...types, ...types]);
  expect(new Set(lists.map(({ id }) => id)).size).toBe(lists.length);
  expect(createSwipeActionJSON('leading').properties.icon).toBe('fontawesome-6 regular trash-can');
});
