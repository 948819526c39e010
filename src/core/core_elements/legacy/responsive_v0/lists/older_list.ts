/*
 * Shows the items of a list as floating cells, keeps drawn cells from one change to the next, and
 * fills the unused places of a list with pages with blanks. The constructor only prepares the
 * parts; begin then sets up the range of items, the restyling and the following of items, in that
 * order. A change of items runs through show, which draws or moves cells, settles the heights and
 * at last marks the children as drawn. Cells and blanks are placed with one shared look, which
 * restyle renews before it places them again.
 */
import $ from 'jquery';
import { STATE_NOT_READY } from '@/constants/elements';
import { Cells } from '@/core/core_elements/components/repeating/cells';
import * as growth from '@/core/core_elements/components/repeating/growth';
import { make_cell } from '@/core/core_elements/shared/cells';
import type { AuthorValue } from '@/lang/contracts/values';
import { owner_warn } from '@/logger';
import { traceSpan } from '@/monitoring/performance';
import { SPANS } from '@/monitoring/performance_names';
import { put_in_order } from '@/u/client/node_order';
import { autorun_top, wait_for_updates } from '@/u/shared/async/autorun';
import { OwnerError } from '@/u/shared/errors';
import type { Container } from '@/web/containers';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import type { CellGrid } from './cell_grid';
import type { OlderListLayout } from './older_list_layout';
import { follow_scrolling } from './scrolling';

/** More of them slow a page down, which its author should know. */
const MANY_ITEMS = 100;

const { rg_add_cells, rg_display_data_in_cells } = SPANS;

/** The cells of a list as pages of the older layout draw them: boxes that float beside each other. */
export class OlderList {
  readonly instance: WebElementInstance;
  readonly layout: OlderListLayout;
  readonly grid: CellGrid;
  /** Holds the cells. A list with pages holds them itself. */
  readonly rows: HTMLElement;
  private readonly container: Container;
  /** Stand on a page where it has no more items. */
  private readonly blanks: HTMLElement[] = [];
  private readonly cells: Cells;
  private look: ReturnType<CellGrid['look']>;

  constructor(instance: WebElementInstance, layout: OlderListLayout) {
    this.instance = instance;
    this.layout = layout;
    this.grid = layout.grid;
    // The order matters here: the rows need the grid, the container is built around the rows, and
    // the function that makes cells reads the height from the look.
    this.look = this.grid.look();
    this.rows = this.make_rows();
    this.container = instance.legacy_container.create_child(instance, $(this.rows));
    this.cells = new Cells(instance, (index) => {
      const cell = make_cell(instance, index, undefined, this.look.height) as WebElementInstance;
      cell.register_self(instance);
      return cell;
    });
  }

  private make_rows(): HTMLElement {
    const canvas = this.instance.drawn_node?.[0] as HTMLElement;
    if (this.grid.style === 'limit_items') return canvas;
    const rows = Object.assign(document.createElement('div'), { className: 'rows' });
    // A layer of its own, which the browser moves without drawing it anew.
    rows.style.transform = 'translateZ(0)';
    canvas.append(rows);
    return rows;
  }

  begin(): void {
    const { grid, instance, layout } = this;
    const { style } = grid;
    if (style === 'limit_items') {
      // The page size is reactive, so choosing another number of columns adds or removes blanks
      // without further calls.
      instance.autorun(() => this.fit_blanks(grid.page_size()));
      layout.init_raw_list_watcher(
        () => layout.show_range(),
        () => grid.page_size(),
      );
    } else {
      if (style === 'show_all') this.show_all();
      else {
        instance.state('max_index', follow_scrolling(this));
        instance.on_message('draw_till', (position: number) =>
          growth.draw_till(instance, layout, position),
        );
      }
      const is_whole = style === 'show_all';
      // The second function tells how many items to ask for. With a max_index of 9, a list that
      // scrolls asks for 10, while one that shows all asks for 9.
      layout.init_raw_list_watcher(
        () => 0,
        () => instance.state('max_index') + (is_whole ? 0 : 1),
      );
    }
    instance.autorun(() => this.restyle());
    instance.autorun(() => this.follow_items());
  }
  private show_all(): void {
    const { instance, layout } = this;
    this.rows.style.overflow = 'hidden';
    // Until the server has told how many there are.
    instance.state('max_index', STATE_NOT_READY);
    let is_told = false;
    instance.autorun(() => {
      growth.show_all(instance, layout);
      // A list of 100 items gives no warning, one of 101 does. The flag keeps later runs from
      // warning again as the list changes.
      if (is_told || (layout.list_data()?.length() ?? 0) <= MANY_ITEMS) return;
      is_told = true;
      warn_of_many(instance);
    });
  }

  /** So many more items, unless some are already on their way. */
  extend(count: number): void {
    if (!this.instance.state('loading_cells')) growth.extend(this.instance, this.layout, count);
  }
  get is_extending(): boolean {
    return !!this.instance.state('loading_cells');
  }

  /** As soon as the list can be seen, and whenever its items change. */
  private follow_items(): void {
    const { instance, layout } = this;
    if (!instance.is_visible()) {
      layout.remove_spinner();
      return;
    }
    layout.add_spinner();
    // Empty items are dropped before anything is counted: a, null, b become two cells with the
    // numbers 1 and 2, and the layout's count is 2.
    const items = (layout.raw_list_data() ?? []).filter((item) => item != null);
    layout.remove_spinner();
    const { name, type } = rg_display_data_in_cells;
    autorun_top(() => traceSpan(name, type, () => this.show(items)));
  }

  private show(items: readonly AuthorValue[]): void {
    const { instance, layout } = this;
    const { name, type } = rg_add_cells;
    layout.count = items.length;
    const before = this.cells.all;
    this.cells.show(items);
    layout.note_items(items);
    const { all } = this.cells;
    traceSpan(name, type, () => {
      all.forEach((cell, at) => {
        // A cell without a skeleton is new. It is drawn and placed in one go, so it skips the
        // moving and showing below.
        if (!cell.has_skeleton) {
          this.draw(cell, at + 1);
          return;
        }
        // A drawn cell is placed again only if another stood at its index before. When A, B, C
        // become A, C, B, the first stays as it is, C moves to 2 and B to 3.
        if (cell !== before[at]) this.move(cell, at + 1);
        // Cells beyond the items are hidden, not removed: with five cells and three items, the
        // last two are hidden and can be shown again later.
        if (at < items.length) cell.do_show();
        else cell.do_hide();
      });
      // Floating boxes follow the order of their nodes, and moving a cell has so far changed only
      // its class and styles.
      put_in_order(all.flatMap(({ drawn_node }) => drawn_node?.[0] ?? []));
    });
    this.show_blanks();
    this.fit_width();
    // Placing a cell joins it to the heights, so they can be settled only after the loop is
    // through.
    layout.heights.settle();
    this.step_back();
    wait_for_updates(() => {
      instance.mark_children_registered();
      instance.mark_children_drawn();
    });
  }

  /** It has its item by then. */
  private draw(cell: WebElementInstance, number: number): void {
    // This makes the node, which is then inserted and placed before the tree is drawn, so the
    // content starts with its cell's width already set.
    cell.create_skeleton(this.container);
    const node = cell.drawn_node?.[0];
    if (!node) return;
    // New cells go in front of the first blank, which keeps the blanks at the end. Without blanks
    // the null makes this an append.
    this.rows.insertBefore(node, this.blanks[0] ?? null);
    this.place(cell, number);
    cell.start_draw_tree();
  }
  private move(cell: WebElementInstance, number: number): void {
    const node = cell.drawn_node?.[0];
    // The node carries its number in a class, so a cell that moves from place 3 to place 5 changes
    // from entry-3 to entry-5.
    if (node) node.className = node.className.replace(/\bentry-\d+/, `entry-${number}`);
    this.place(cell, number);
  }
  private place(cell: WebElementInstance, number: number): void {
    const node = cell.drawn_node?.[0];
    if (!node) return;
    // The width that comes back leaves out the separator and, in the last of several columns, a
    // pixel and the scrollbar of an endless list. The content must fit into that, not into the
    // full width of the node.
    const width = this.grid.place(node, number, this.look);
    this.layout.heights.join(cell);
    cell.child_container?.resize_width(width);
  }
  /** As many as a page has places. */
  private fit_blanks(count: number): void {
    // Splice cuts off what lies beyond the count and hands it over for removal. Of six blanks, a
    // count of 4 removes two, and a count of 8 keeps six and adds the numbers 7 and 8.
    for (const blank of this.blanks.splice(count)) blank.remove();
    for (let number = this.blanks.length + 1; number <= count; number++) {
      const blank = Object.assign(document.createElement('div'), { className: 'list-dummy' });
      this.grid.place(blank, number, this.look);
      this.blanks.push(blank);
      this.rows.append(blank);
    }
    this.show_blanks();
  }
  private show_blanks(): void {
    this.blanks.forEach((blank, at) => {
      // With six places and four items, the first four blanks are hidden and the last two stand in
      // for missing cells.
      blank.style.display = at < this.layout.count ? 'none' : 'block';
    });
  }

  /** One computation sizes all cells: they differ in their places alone. */
  restyle(): void {
    this.look = this.grid.look();
    // Another number of columns puts cells into other rows, so the old rows are forgotten before
    // the cells join again below.
    this.layout.heights.forget_rows();
    this.cells.all.forEach((cell, at) => {
      this.place(cell, at + 1);
    });
    this.blanks.forEach((blank, at) => {
      this.grid.place(blank, at + 1, this.look);
    });
    this.layout.heights.settle();
    this.fit_width();
  }

  /** A row that scrolls is as wide as its cells. */
  private fit_width(): void {
    if (!this.grid.is_row) return;
    const { width, separator } = this.look;
    const { count } = this.layout;
    // Three cells of 100 with separators of 2 give 3 * 100 + 2 * 2 + 10 = 314 pixels. If the row
    // were narrower, the floating cells would break into a second line.
    this.rows.style.width = `${count * width + (count - 1) * separator + 10}px`;
  }
  /** A list with one cell, whose last item has gone, shows the one before. */
  private step_back(): void {
    const { grid, instance, layout } = this;
    if (grid.style !== 'limit_items' || grid.page_size() !== 1) return;
    const length: number = layout.list_data()?.length() ?? 0;
    // The range starts at 0, so with five items a start of 5 lies just past the last one, and it
    // is set to 4.
    if (length > 1 && layout.show_range() === length) instance.state('show_range', length - 1);
  }
}

function warn_of_many(instance: WebElementInstance): void {
  const display =
    'This repeating group is showing more than 100 items, which can considerably slow down your page. You should consider using infinite scrolling';
  owner_warn(
    new OwnerError('repeating group showing more than 100 items', {
      display,
      element_instance: instance,
    }),
  );
}
