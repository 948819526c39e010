import { expect, test } from 'vitest';
import { parts_of } from './page_parts';

const holding = (id: string, ...elements: object[]) => ({ id, elements: { ...elements } });
const places = (custom_id: string) => ({ type: 'CustomElement', properties: { custom_id } });

test('a page needs what its reusable elements need, and theirs', () => {
  const reusable_elements = {
    a: holding('field', { type: 'Input' }),
    b: holding('card', places('field')),
    c: holding('list', { type: 'Table' }),
    // An author has only begun with it.
    d: null,
  };
  const page = holding('home', { type: 'Text' }, places('card'));
  expect(parts_of({ page, reusable_elements })).toEqual(['inputs']);
  expect(parts_of({ page: holding('empty'), reusable_elements })).toEqual([]);
});
