/*
 * Checks which sort specs come out of get_sorts_list for an invented type, Book, with a number, a
 * place and a user among its fields. Each table row gives the properties asked for and the exact
 * list expected back, nulls included. The last test covers dynamic field names that end in an
 * error instead of a spec. Every call passes true, so the names are looked up among the fields of
 * the type and not among list operators.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { open_world } from '../../../../test/world';

// Vitest runs this before the imports, so modules that read `window` while loading find it.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));

import { get_sorts_list } from './core_ds_db_ops_utilities';

const place = { lat: 1, lng: 2, address: 'here' };
const BOOK = 'custom.book';

beforeAll(() => {
  const field = (display: string, value: string) => ({ display, value });
  open_world({
    app: {
      user_types: {
        book: {
          display: 'Book',
          fields: {
            pages_number: field('Pages', 'number'),
            shop_geographic_address: field('Shop', 'geographic_address'),
            author_user: field('Author', 'user'),
          },
        },
      },
    },
  });
});

test.each<[string, object, object[]]>([
  [
    'fields in order of precedence',
    {
      sort_field: 'pages_number',
      descending: true,
      additional_sort_fields: { 0: { sort_field: 'Created Date' }, 1: null },
    },
    [
      { sort_field: 'pages_number', descending: true },
      { sort_field: 'Created Date', descending: null },
    ],
  ],
  [
    'no order, whatever else is asked',
    { sort_field: '_random_sorting', descending: true, additional_sort_fields: [{}] },
    [{ sort_field: '_random_sorting', descending: null }],
  ],
  [
    'the distance from a place',
    { sort_field: 'shop_geographic_address', geo_reference: place, descending: 'no' },
    [
      {
        sort_field: { location_field: 'shop_geographic_address', geo_reference: place },
        descending: false,
      },
    ],
  ],
  [
    'the distance from nowhere',
    { sort_field: 'shop_geographic_address', descending: true },
    [{ sort_field: null, descending: true }],
  ],
  ['a field that is gone', { sort_field: 'gone' }, [{ sort_field: null, descending: null }]],
  [
    'a field by the words of its author',
    { sort_field: '_dynamic_sort_field', dynamic_sort_field: 'pages', descending: false },
    [{ sort_field: 'pages_number', descending: false }],
  ],
])('%s', (_, properties, sorts) => {
  // A row leaves out type_to_find because the book type is added here; toEqual also checks the
  // order of the sorts.
  expect(get_sorts_list({ type_to_find: BOOK, ...properties }, true)).toEqual(sorts);
});

// Neither word falls back to a null sort: "Colour" matches no display, while "Author" is found but
// has the type user, which has no place among the sortable types.
test('words that name no field, or one without an order, are the owner’s error', () => {
  const sort_by = (dynamic_sort_field: string) => () =>
    get_sorts_list(
      { type_to_find: BOOK, sort_field: '_dynamic_sort_field', dynamic_sort_field },
      true,
    );
  expect(sort_by('Colour')).toThrow('Dynamic sort field not recognized');
  expect(sort_by('Author')).toThrow('on the type Book cannot be used for sorting');
});
