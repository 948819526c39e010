/*
 * Draws lists of changing items through `arrange` and checks which cell stands for which item
 * afterwards. `open` builds a list in a test view and initializes it; its `draw` turns plain
 * arrays into sections and hands back the cells together with `settle`, which has to be called
 * before a draw counts as shown. The cells belong to the list, so the draws within a test build
 * upon each other, and their order matters.
 */
import { expect, test, vi } from 'vitest';

// Hoisted above the imports, so that these globals are set before any imported module runs.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import '@/core/core_elements';
import { registered_elements } from '@/core/core_elements/core_elements_utilities/element_registry';
import { ElementInstance } from '@/core/element_instance';
import type { DB } from '@/db/db';
import { ClientDBObject } from '@/db/values/ClientDBObject';
import type { AuthorValue } from '@/lang/contracts/values';
import { Random } from '@/u/shared/ids';
import { open_view, type StoredElements, source } from '../../../test/world';
import { arrange, initialize } from './list_cells';

const db = {} as DB;

/** A list whose items hold these elements. */
function open(elements: StoredElements = {}, item = {}, others: StoredElements = {}) {
  // Any type that a test puts into the list has to be named here, or the view gets no definition
  // for it.
  const types = [
    'VerticalList',
    'VerticalListItem',
    'SectionHeader',
    'GroupItem',
    'Group',
    'Input',
    'Text',
  ];
  const definitions = Object.fromEntries(
    types.map((name) => [`Element:${name}`, registered_elements[name]]),
  );
  // `elements` go inside the row, while `item` is spread over the row itself, for instance to give
  // it states of its own.
  const row = { type: 'VerticalListItem', elements, ...item };
  const [list] = open_view(
    { list: { type: 'VerticalList', elements: { ...others, row } } },
    {
      definitions,
      lib: { kestro_version: () => 30 },
      sources: { Always: source('boolean', () => true) },
    },
  ).children as [ElementInstance];
  // `arrange` takes the templates of rows and headers from the list's state, where this puts them.
  // Without it no draw would give any cells.
  initialize(list);
  return {
    list,
    /** Each section has its items, or awaits them. */
    draw(...sections: (AuthorValue[] | undefined)[]) {
      // The place of a section serves as its group, so a section keeps its key from one draw to
      // the next.
      const groupings = sections.map((_, group) => ({
        group,
        listWrapper: undefined,
        is_always_shown: false,
      }));
      const loaded = sections.map((children) => children && { children, atEnd: true });
      return arrange(list, groupings, loaded);
    },
  };
}

/**
 * Gives a new object at each call. Two draws with the same id therefore share nothing but the id,
 * by which the cells have to be found again.
 */
const thing = (id: string) => new ClientDBObject(id, db);

test.each([
  ['things', (id: number) => thing(String(id))],
  ['values, some of them equal', (id: number) => id % 7],
])(
  '%s keep their cells, wherever they move and whichever draws are dropped',
  (_kind, make: (id: number) => AuthorValue) => {
    const { list, draw } = open();
    const random = new Random(7);
    const up_to = (most: number) => random.random(0, most);
    const key = (item: AuthorValue) => item?.id ?? item;
    let ids = [1, 2, 3];
    // `most` is the greatest length so far. `shown` holds the cells of the last settled draw by
    // key, with several in list order where values are equal.
    let [most, shown] = [0, new Map<unknown, ElementInstance[]>()];
    for (let step = 0; step < 400; step++) {
      // A number that was not used before. As values they still collide: 100 and 107 both give 2.
      if (up_to(2)) ids.splice(up_to(ids.length), 0, 100 + step);
      else ids.splice(up_to(ids.length), 1);
      // The first two go to the end: [1, 2, 3] becomes [3, 1, 2].
      if (!up_to(5)) ids = [...ids.slice(2), ...ids.slice(0, 2)];
      const border = up_to(ids.length);
      // Each read gives other objects.
      const sections = [ids.slice(0, border), ids.slice(border)].map((part) => part.map(make));
      const { cells, settle } = draw(...sections);
      // Counted before a draw may be dropped, because `arrange` has made the cells by then,
      // settled or not.
      most = Math.max(most, ids.length);
      // A dropped draw leaves `shown` alone, so the next settled one is compared with the last
      // that was settled.
      if (!up_to(4)) continue;
      settle();

      // Items count from 1 within their section, sections from 0. With a border of 2, [1, 2, 3]
      // gives [1, 1, 0], [2, 2, 0] and [3, 1, 1].
      const places = sections.flatMap((items, section) =>
        items.map((item, index) => [key(item), index + 1, section]),
      );
      expect(
        cells.map((cell) => [
          key(cell.state('group_data')),
          cell.state('cell_index'),
          cell.state('grouping_index'),
        ]),
      ).toEqual(places);
      const now = new Map<unknown, ElementInstance[]>();
      cells.forEach((cell, at) => {
        const [item] = places[at] as [unknown];
        now.set(item, [...(now.get(item) ?? []), cell]);
      });
      for (const [item, kept] of now) {
        const before = shown.get(item) ?? [];
        // Equal items may have become more or fewer. With two before and three now, the first two
        // are compared, in order.
        const both = Math.min(before.length, kept.length);
        expect(kept.slice(0, both)).toEqual(before.slice(0, both));
      }
      shown = now;
    }
    // One child is the template row. The rest are cells, as many as the longest draw needed, since
    // freed ones are used again.
    expect(list.children.length - 1).toBe(most);
  },
);

test('a header leaves with the last item of its section, and stays while items are on their way', () => {
  const { draw } = open({}, {}, { head: { type: 'SectionHeader' } });
  const count = (...sections: Parameters<typeof draw>) => {
    const { cells, settle } = draw(...sections);
    settle();
    return cells.length;
  };
  const [emma, ida] = [thing('emma'), thing('ida')];
  // Two headers and two items make 4. An empty but loaded section loses its header, which leaves
  // 3. The third draw brings that header back, so that the fourth can keep it for a section still
  // awaited: two headers and one item.
  expect([
    count([emma], [ida]),
    count([emma, ida], []),
    count([emma], [ida]),
    count([emma], undefined),
  ]).toEqual([4, 3, 4, 3]);
});

test('a page touches only the cells whose things are new', () => {
  const { draw } = open();
  const told = vi.spyOn(ElementInstance.prototype, 'message');
  const show = (...ids: string[]) => {
    // Forgets the messages of earlier draws, so each result holds only its own.
    told.mockClear();
    draw(ids.map(thing)).settle();
    return told.mock.calls.filter(([name]) => name === 'set_group_data').map(([, { id }]) => id);
  };
  // Emma and ida stay where they are when walden comes, so he alone is told. In the last draw both
  // change places, and both are told.
  expect([
    show('emma', 'ida'),
    show('emma', 'ida', 'walden'),
    show('emma', 'jane'),
    show('jane', 'emma'),
  ]).toEqual([['emma', 'ida'], ['walden'], ['jane'], ['jane', 'emma']]);
});

test('a cell that gets another thing comes clean, one that moves or comes back is as it was left', () => {
  const custom_states = { open: { id: 'open', display: 'open', value: 'boolean' } };
  const { draw } = open(
    {
      card: { custom_states, elements: { note: { type: 'Input' } } },
      hint: { type: 'Text', properties: { is_visible: false } },
      badge: { type: 'Text', properties: { is_visible: { type: 'Always' } } },
    },
    { custom_states },
  );
  const parts = (cell: ElementInstance) => {
    const [card, hint, badge] = ['card', 'hint', 'badge'].map((id) =>
      cell.find_instance_by_id_no_retry(id),
    );
    return { cell, card, hint, badge, note: card?.children[0] };
  };
  const look = (cell: ElementInstance) => {
    const { card, hint, badge, note } = parts(cell);
    const states = [cell, card].map((one) => one?.state('custom.open') ?? null);
    const are_visible = [card, hint, badge].map((one) => one?._is_visible_me);
    return [...states, ...are_visible, note?.state('value')];
  };
  const [emma, jane] = [thing('emma'), thing('jane')];
  const [cell] = draw([emma]).cells as [ElementInstance];
  // The value is dropped; what counts is that the children are read before the parts are looked up
  // by id.
  cell.children;
  const at_first = look(cell);

  const { card, hint, badge, note } = parts(cell);
  // Each part is turned away from how it began, so that a reset which forgets one of them shows up
  // in `look`.
  for (const one of [cell, card]) one?.state('custom.open', true);
  card?.do_hide();
  hint?.do_show();
  badge?.do_hide();
  note?.message('user_change', 'Her best');
  const touched = [true, true, false, true, false, 'Her best'];
  expect([at_first, look(cell)]).toEqual([[null, null, true, false, true, null], touched]);

  const moved = draw([jane, emma]);
  moved.settle();
  expect([moved.cells[1] === cell, look(cell)]).toEqual([true, touched]);
  draw([jane]).settle();
  const back = draw([jane, emma]);
  back.settle();
  expect([back.cells[1] === cell, look(cell)]).toEqual([true, touched]);
  // Ida gets the very cell that was emma's, and once settled nothing of what was done to it may be
  // left.
  const gone = draw([jane, thing('ida')]);
  gone.settle();
  expect([gone.cells[1] === cell, look(cell)]).toEqual([true, at_first]);
});
