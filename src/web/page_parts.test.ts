/*
 * Checks which late parts `parts_of` finds for a page: through nested reusable elements, in a very
 * large app, and for each registered element type that the part files export. The last test ties
 * the patterns of names to the real modules, so a type added to a part but not to its pattern
 * fails here.
 */
import { expect, test } from 'vitest';
import '@/core/core_elements';
import { registered_elements } from '@/core/core_elements/core_elements_utilities/element_registry';
import { parts_of } from './page_parts';
import * as inputs from './parts/inputs';
import * as media from './parts/media';
import * as previews from './parts/previews';
import * as tables from './parts/tables';

/**
 * Spreading the list gives the elements the keys 0, 1 and so on, as an object.
 */
const holding = (id: string, ...elements: object[]) => ({ id, elements: { ...elements } });
const places = (custom_id: string) => ({ type: 'CustomElement', properties: { custom_id } });

test('a page needs what its reusable elements need, and theirs', () => {
  // The page places `card`, which places `field`, hence `inputs`. Nothing places `list`, so its
  // table must not bring in `tables`.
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

test('to know what a large app needs takes no time that its visitors notice', () => {
  const long_text = { type: 'Text', text: 'Good morning. '.repeat(20) };
  // Each card places the next, a chain of 20,000 steps with the sole input at its end. Looking
  // through all cards at each step would make the work grow with the square of their number.
  const elements = Array.from({ length: 20_000 }, (_, at) =>
    holding(`card_${at}`, long_text, places(`card_${at + 1}`)),
  );
  const reusable_elements = { ...elements, last: holding('card_20000', { type: 'Input' }) };
  const page = holding('home', places('card_0'));
  expect(parts_of({ page, reusable_elements })).toEqual(['inputs']);
});

test('a page waits for the part of each element type that comes late', () => {
  for (const [part, modules] of Object.entries({ inputs, media, previews, tables })) {
    // A part exports modules, and these export the elements; the filter drops helpers that aren't
    // registered as element types.
    const types = Object.values(modules)
      .flatMap((module) => Object.keys(module))
      .filter((name) => name in registered_elements);
    // Without this an empty list would pass, as the loop below would check nothing.
    expect(types).not.toEqual([]);
    for (const type of types) {
      // Soft, so that one run names all the types that fail.
      expect.soft(parts_of({ page: holding('home', { type }) }), type).toEqual([part]);
    }
  }
});
