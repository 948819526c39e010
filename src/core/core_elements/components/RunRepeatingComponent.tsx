/** @jsxImportSource solid-js */
import {
  type Accessor,
  batch,
  createComponent,
  createEffect,
  createRoot,
  createSelector,
  createSignal,
  For,
  type JSX,
  onCleanup,
  type Setter,
} from 'solid-js';
import type { AuthorValue } from '@/lang/contracts/values';
import { put_in_order } from '@/u/client/node_order';
import { autorun_once, autorun_top, Watcher, wait_for_updates } from '@/u/shared/async/autorun';
import type { ListLayout } from '@/web/elements/list_layout';
import type { Direction } from '@/web/elements/repeating_group_grid';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import type { GroupItem } from '../shared/group_item_node';
import { createWatcher } from './autorun_hooks';
import type { Separators } from './createBorderStyle';
import type { CellProps } from './GroupItemComponent';
import { RenderElement } from './RenderElement';
import { Cells, make_drawn_cell } from './repeating/cells';
import * as growth from './repeating/growth';
import { create_scroll_trigger } from './repeating/scroll_trigger';

/** What grids and tables alike are told. */
export interface ListProps
  extends Pick<CellProps, 'cellSizing' | 'separatorStyle' | 'separatorWidth' | 'separatorColor'> {
  /** Is repeated for each item. */
  instance: WebElementInstance;
  /** Nothing begins before the element was seen. */
  turnedVisible: boolean;
}

interface RepeatingProps extends ListProps {
  /** Has the list, and scrolls; the same one, unless a table repeats its row. */
  dataInstance?: WebElementInstance;
  layout: ListLayout;
  /** It shows a page of so many cells. */
  fixedList: boolean;
  totalCells: number;
  showAllItems: boolean;
  scrollDirection: Direction;
  rows: number;
  /** Gives which lines the cell at a place has. */
  childProps(index: Accessor<number>): Separators;
}

/**
 * Drops null and undefined only; 0, false and an empty text are items like others.
 */
const is_there = (item: AuthorValue) => item != null;

/** Draws a cell for each item on show, and has more of them loaded as somebody scrolls. */
export function RunRepeatingComponent(props: RepeatingProps): JSX.Element {
  const { instance, layout } = props;
  const data = props.dataInstance ?? instance;
  /** Goes on as somebody scrolls. */
  const grows = !props.fixedList && !props.showAllItems;
  /** As they were made: who draws them anew in another order would move those that stay. */
  const made: WebElementInstance[] = [];
  const moves = new Map<WebElementInstance, Setter<number>>();
  // Cells calls this whenever it needs one more cell. The cell is also noted in made, whose order
  // never changes afterwards.
  const cells = new Cells(instance, (index) => {
    const cell = make_drawn_cell(instance, data, index);
    made.push(cell);
    return cell;
  });
  // Three views of the same cells: drawn has them as they were made, for the For below; order has
  // them as they are to stand in the document; count says how many are on show.
  const [drawn, draw] = createSignal<readonly WebElementInstance[]>([]);
  const [order, set_order] = createSignal(cells.all);
  const [count, set_count] = createSignal(0);
  if (grows) {
    // A list that grows has one cell before any item is known. Since count is still 0, it is drawn
    // hidden.
    cells.add_empty();
    draw([...made]);
  }

  const show = (items: readonly AuthorValue[]) => {
    // Taken before the cells get their new items. With 5 cells of which 3 are on show, those at
    // places 3 and 4 are unused; when 4 items come, the one now at place 3 is told to show itself.
    const unused = new Set(cells.all.slice(count()));
    cells.show(items);
    // They appear with those that are made now: after them they would push them away.
    for (const cell of cells.all.slice(0, items.length)) if (unused.has(cell)) cell.do_show();
    // In one batch, so that no cell is seen with its new place but the old count, which could hide
    // it or show it for a moment.
    batch(() => {
      set_count(items.length);
      cells.all.forEach((cell, at) => {
        moves.get(cell)?.(at);
      });
    });
    // New cells know from their first draw that they are on show, and where.
    if (made.length > drawn().length) draw([...made]);
    // Comes after draw, so that the nodes of new cells are there when the effect below puts all of
    // them in order.
    set_order(cells.all);
  };
  createEffect(() => {
    // The For only adds cells and never moves one, so the order in the document is made here.
    // Cells without a node are passed over, and the layout is rearranged only if put_in_order says
    // so.
    const nodes = order().flatMap(({ drawn_node }) => drawn_node?.[0] ?? []);
    if (put_in_order(nodes)) layout.rearrange();
  });
  createEffect(() => {
    if (!props.turnedVisible) return;
    let end: (() => void) | undefined;
    let is_gone = false;
    // Put off to a microtask, so that what follow_list reads isn't tracked by this effect and
    // can't start it over. If the effect is cleaned up before that, is_gone keeps the following
    // from beginning at all.
    queueMicrotask(() => {
      if (!is_gone) end = follow_list(props, data, show);
    });
    onCleanup(() => {
      is_gone = true;
      end?.();
    });
  });

  if (grows && instance.run_mode()) {
    const print = () => void growth.show_on_paper(instance, layout);
    addEventListener('beforeprint', print);
    onCleanup(() => removeEventListener('beforeprint', print));
  }
  const observer = create_trigger();
  // Tells only the cells whose answer has changed: when the count goes from 10 to 12, those at
  // places 10 and 11 hear of it and the others don't.
  const is_shown = createSelector(count, (index: number, shown) => index < shown);
  const is_last = createSelector(() => count() - 1);
  function create_trigger(): Accessor<IntersectionObserver | undefined> {
    // A list that doesn't grow, or isn't run, has nothing to ask for as somebody scrolls, so its
    // cells get no observer.
    if (!grows || !instance.run_mode()) return () => undefined;
    const may_ask = createWatcher(() => growth.can_extend(instance, layout), { fallback: false });
    const trigger = create_scroll_trigger({
      scroller: data,
      direction: () => props.scrollDirection,
      across: () =>
        props.scrollDirection === 'horizontal' ? props.rows : layout.estimate_one_row(),
      first_cell: () => cells.all[0],
      guess: () => layout.guess_number_of_cells(instance),
      count,
      ask: (count_missing) =>
        autorun_once(() => {
          const more = count_missing();
          autorun_top(() => growth.extend(instance, layout, more));
        }),
    });
    // As soon as the list can't be extended the observer is gone, and the last cell no longer asks
    // for more.
    return () => (may_ask() ? trigger() : undefined);
  }

  // A root of its own ties what is drawn for a cell to the life of its instance: it is disposed of
  // when the cell is destroyed, and not by the For.
  const draw_cell = (cell: WebElementInstance) =>
    createRoot((dispose) => {
      cell.on_destroy(dispose);
      // Begins with the number that the cell was made with. Later show gives it a new place
      // through moves, and the cell isn't drawn anew for that.
      const [index, move] = createSignal((cell.element as GroupItem).num);
      moves.set(cell, move);
      const own = {
        instance: cell,
        // This and the other getters keep the cell in touch with signals. Plain values would stay
        // as they were at the first draw.
        get index() {
          return index();
        },
        get cellSizing() {
          return props.cellSizing;
        },
        get separatorStyle() {
          return props.separatorStyle;
        },
        get separatorWidth() {
          return props.separatorWidth;
        },
        get separatorColor() {
          return props.separatorColor;
        },
        get hidden() {
          return !is_shown(index());
        },
        get intersectionObserver() {
          // Only the last cell on show is observed. When more cells come, the observer passes on
          // to the new last one.
          return is_last(index()) ? observer() : undefined;
        },
      };
      // The descriptors are copied and not the values: reading the values here would call the
      // getters once and fix the lines of the cell for good.
      const given = Object.getOwnPropertyDescriptors(props.childProps(index));
      return createComponent(RenderElement, Object.defineProperties(own, given));
    });
  return <For each={drawn()}>{draw_cell}</For>;
}

/** Begins to follow the list. Gives what ends that. */
function follow_list(
  props: RepeatingProps,
  data: WebElementInstance,
  show: (items: readonly AuthorValue[]) => void,
): () => void {
  const { instance, layout } = props;
  const { fixedList, showAllItems } = props;
  if (instance.run_mode()) layout.compute_extra_fields();

  const started: { destroy(): void }[] = [];
  // A list that shows everything is kept up by an autorun, and one that grows is begun once. A
  // fixed list needs neither, since its length is totalCells.
  if (showAllItems) started.push(instance.autorun(() => growth.show_all(instance, layout)));
  else if (!fixedList) growth.begin(instance, layout);

  const last = () => instance.state('max_index') ?? 0;
  // With a max_index of 9 a list that grows asks for 10 items, and one that shows all asks for 9.
  // With none set yet they ask for 1 and for 0.
  const length = () => {
    if (fixedList) return props.totalCells;
    return showAllItems ? last() : last() + 1;
  };
  layout.init_raw_list_watcher(() => (fixedList ? layout.show_range() : 0), length);
  // Places without an item are dropped before anything is drawn, so a list of a, null and b fills
  // two cells. A list that isn't there counts as empty.
  const items = Watcher(() => (layout.raw_list_data() ?? []).filter(is_there));
  items.on_not_ready(() => layout.add_spinner());
  // The cells are shown before the layout is told of the items, and both get the same filtered
  // list.
  items.on_value((there) => {
    layout.remove_spinner();
    show(there);
    layout.note_items(there);
  });
  // The layout's own watcher tells what went wrong.
  items.on_error(() => layout.remove_spinner());

  // Marks the children as registered and drawn, after the list's data was read and the updates are
  // through.
  const is_drawn = instance.autorun(() => {
    data.state('list_data');
    wait_for_updates(() => {
      instance.mark_children_registered();
      instance.mark_children_drawn();
    });
    // Ends itself, but only by a timer: during the first run is_drawn may not have its value yet.
    instance.setTimeout(() => is_drawn.destroy(), 0);
  });
  // A fixed list shows only its page of cells, so it takes no notice of the message.
  const draw_till = instance.on_message('draw_till', (position: number) => {
    if (!fixedList) growth.draw_till(instance, layout, position);
  });
  started.push(items, is_drawn);
  // Called by the effect's cleanup, so also when turnedVisible changes. The spinner must go too,
  // since a list that was still loading has no watcher left to take it away.
  return () => {
    for (const one of started) one.destroy();
    instance.off_message('draw_till', draw_till);
    layout.remove_spinner();
  };
}
