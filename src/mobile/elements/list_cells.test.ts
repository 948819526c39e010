import { expect, test, vi } from 'vitest';

vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import '@/core/core_elements';
import { registered_elements } from '@/core/core_elements/core_elements_utilities/element_registry';
import type { ElementInstance } from '@/core/element_instance';
import type { DB } from '@/db/db';
import { ClientDBObject } from '@/db/values/ClientDBObject';
import { open_view } from '../../../test/world';
import { arrange, initialize } from './list_cells';

test('a page touches only the cells whose things are new', () => {
  const definitions = Object.fromEntries(
    ['VerticalList', 'VerticalListItem', 'GroupItem'].map((name) => [
      `Element:${name}`,
      registered_elements[name],
    ]),
  );
  const item = { type: 'VerticalListItem', elements: {} };
  const [list] = open_view({ list: { type: 'VerticalList', elements: { item } } }, { definitions })
    .children as [ElementInstance];
  initialize(list);
  const db = {} as DB;
  const grouping = { group: 'all', listWrapper: undefined, is_always_shown: false };
  const show = (...ids: string[]) => {
    const children = ids.map((id) => new ClientDBObject(id, db));
    const { cells, changed } = arrange(list, [grouping], [{ children, atEnd: true }]);
    return { cells, changed: changed.map(([cell, thing]) => [cells.indexOf(cell), thing.id]) };
  };

  const first = show('emma', 'ida');
  const second = show('emma', 'ida', 'walden');
  expect(second.changed).toEqual([]);
  expect(second.cells.slice(0, 2)).toEqual(first.cells);
  expect(show('emma', 'jane').changed).toEqual([[1, 'jane']]);
});
