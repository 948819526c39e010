/*
 * Checks the table's definitions by opening a view with one table and its default children, then
 * reading names, deletability and indices. Parts are sorted by kind and then by index, so the
 * tests can pick them by position: 0 to 2 are the columns, 3 the head and 4 the repeating row. The
 * last test intercepts writes to see which indices would be stored.
 */
import { expect, test, vi } from 'vitest';

// Runs before the imports below, which would otherwise be evaluated first, so their modules
// already find these globals.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import '.';
import { create_sort_fn } from '@/core/layout_css';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { JSONBase } from '@/lang/json';
import type { ElementRecord } from '@/lang/mobile_views/element_records';
import { open_view } from '../../../test/world';
import { registered_elements } from './core_elements_utilities/element_registry';
import { getLetterIndex, updateIndicesOnCreate, updateIndicesOnDelete } from './shared/table_axes';

const types = ['Table', 'TableMainAxis', 'TableCrossAxis', 'TableCell'];
const definitions = Object.fromEntries(
  types.map((type) => [`Element:${type}`, registered_elements[type]]),
);

/** With what a new table holds, by the ids of the records. */
function open(properties: object = {}): GenericElement {
  // Keys each record by its own id, at every depth, and drops the key it came under. A record
  // without elements gets an empty object.
  const by_id = (records: Record<string, ElementRecord> = {}): object =>
    Object.fromEntries(
      Object.values(records).map(({ id, elements, ...more }) => [
        id,
        { ...more, id, elements: by_id(elements) },
      ]),
    );
  const elements = by_id(registered_elements.Table?.generate_default_children());
  const table = { type: 'Table', name: 'Orders', properties, elements };
  return open_view({ table }, { definitions }).children[0]?.element as GenericElement;
}

const by_axis = create_sort_fn('axis_index');
/**
 * The position in this list is the rank of a kind: main axes, then cross axes, then cells.
 */
const order: string[] = [...types];
/** As the table lays them out. */
const parts_of = (element: GenericElement): GenericElement[] =>
  element
    .elements()
    .to_array()
    .sort((a, b) => order.indexOf(a.type()) - order.indexOf(b.type()) || by_axis(a, b));
const name = (element: GenericElement | undefined, short?: boolean) =>
  element?.E.generate_name(element, short);

test('a new table has three columns, a head and a row that repeats', () => {
  const parts = parts_of(open());
  const columns = parts.slice(0, 3);
  const [head, repeating] = parts.slice(3);
  expect(parts.map((part) => name(part, true))).toEqual([
    'Column A',
    'Column B',
    'Column C',
    'Row 0',
    'Row 1 (Repeating)',
  ]);
  const cells = parts_of(head as GenericElement).map((cell) => name(cell));
  // A cell has no axis_index field to sort by, so the names are put in order before they are
  // compared.
  expect(cells.sort()).toEqual(['Cell 0A', 'Cell 0B', 'Cell 0C']);
  expect(name(repeating)).toBe('Orders Row 1 (Repeating)');
  expect(columns[1]?.E.name_for_datasource(columns[1])).toBe("Orders's Column B");
  const stays = (part: AuthorValue): boolean => part.E.cant_delete(part);
  // One of three columns may go and so may the head, but not the row that repeats.
  expect([columns[0], head, repeating].map(stays)).toEqual([false, false, true]);
});

test('in a horizontal table rows and columns change places', () => {
  // The positions are those of a vertical table; just the words for the two kinds of axis are
  // swapped.
  const parts = parts_of(open({ table_direction: 'horizontal' }));
  expect([parts[1], parts[4]].map((part) => name(part, true))).toEqual([
    'Row B',
    'Column 1 (Repeating)',
  ]);
});

test('columns are lettered as in a spreadsheet', () => {
  // There is no digit for zero: one letter covers 0 to 25, two letters the next 676 numbers, 26 to
  // 701, and 702 begins with three.
  expect([0, 25, 26, 51, 52, 701, 702].map(getLetterIndex)).toEqual([
    'A',
    'Z',
    'AA',
    'AZ',
    'BA',
    'ZZ',
    'AAA',
  ]);
});

test('columns make room for a new one, and close up behind one that goes', () => {
  const table = open();
  const columns = parts_of(table).slice(0, 3);
  // Nothing is really written, so each step below starts again from the indices 0, 1 and 2.
  const written = vi.spyOn(JSONBase.prototype, 'set').mockReturnValue();
  const paths = columns.map((column) => column.property('axis_index').json.path());
  /** By column, as they stand. */
  const indices = () => {
    // The object written to is the call's this value, found in contexts at the same position as
    // the arguments in calls.
    const changes = written.mock.calls.map(([index], call) => [
      (written.mock.contexts[call] as JSONBase).path(),
      index,
    ]);
    // Cleared on each reading, so the next one reports just the writes made since.
    written.mockClear();
    const by_path = Object.fromEntries(changes);
    return paths.map((path) => by_path[path]);
  };
  const id = columns[1]?.id() as string;
  // The update has to come first in the array, as its elements are evaluated from left to right.
  // The new column takes 2, after B, and C moves from 2 to 3.
  expect([updateIndicesOnCreate(id, 'TableMainAxis'), indices()]).toEqual([2, [0, 1, 3]]);
  const before = updateIndicesOnCreate(id, 'TableMainAxis', 'before');
  expect([before, indices()]).toEqual([1, [0, 2, 3]]);
  updateIndicesOnDelete(id, 'TableMainAxis');
  // Undefined means that no index was written for B, the column that goes; C closes up from 2 to
  // 1.
  expect(indices()).toEqual([0, undefined, 1]);
});
