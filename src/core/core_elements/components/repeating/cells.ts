import { STATE_NOT_READY } from '@/constants/elements';
import { CLICKABLE_ELEMENT } from '@/constants/runmode';
import { run_element_workflow } from '@/core/core_elements/core_elements_utilities/element_workflows';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { WaitFor } from '@/u/shared/async/k_async';
import { note_arrival } from '@/web/clicks';
import { look_for_pointer } from '@/web/instance/pointer';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { make_cell } from '../../shared/cells';
import { empty, ItemCells, key_in } from '../../shared/item_cells';
import { key_of } from '../../shared/lists';
import { press_by_keys } from '../event_handlers';

/** A cell that its component draws, and whose clicks are those on what it repeats. */
export function make_drawn_cell(
  repeated: WebElementInstance,
  data: WebElementInstance,
  index: number,
): WebElementInstance {
  const cell = make_cell(repeated, index, data) as WebElementInstance;
  cell.register_self(data);
  cell.create_draw_signals();
  cell.start_draw_tree();
  answer_clicks(cell, repeated);
  return cell;
}

/** A click on a cell is one on what it repeats, for the item that it shows. */
function answer_clicks(cell: WebElementInstance, repeated: WebElementInstance): void {
  const workflows = repeated.element.get_related_workflows('ButtonClicked');
  const { debugger: workflow_debugger } = or_throw().workflow;
  if (!repeated.run_mode() || !(workflows.length || workflow_debugger)) return;
  WaitFor(cell.get_skeleton_ready_key(), () => {
    const node = cell.drawn_node?.[0];
    if (node && workflows.length) {
      node.classList.add(CLICKABLE_ELEMENT);
      press_by_keys(node, cell, repeated.element);
    }
    node?.addEventListener('click', (event) => {
      if (workflow_debugger?.elementClicked?.(repeated, repeated.get_partial())) return;
      run_element_workflow(cell, 'ButtonClicked', event, workflows);
    });
  });
}

/**
 * The cells of a repeated element, in the order of their items. Those that show none stand at the end,
 * hidden, until there are more items again.
 */
export class Cells {
  private readonly repeated: WebElementInstance;
  private readonly make: (index: number) => WebElementInstance;
  private readonly cells = new ItemCells<WebElementInstance>();

  /** Equal for equal items, by their places. */
  private shown: unknown[] = [];

  constructor(repeated: WebElementInstance, make: (index: number) => WebElementInstance) {
    this.repeated = repeated;
    this.make = make;
    repeated.children = [];
  }

  get all(): readonly WebElementInstance[] {
    return this.cells.all;
  }

  /** One to be measured before there is an item. */
  add_empty(): void {
    if (this.all.length) return;
    const cell = this.make(0);
    this.cells.all = [cell];
    this.repeated.children = [cell];
    cell.message('set_group_data', STATE_NOT_READY);
  }

  /** Cells learn of their items before they are drawn, and only of what is new to them. */
  show(items: readonly AuthorValue[]): void {
    const { cells } = this;
    const focused = this.all.find(has_focus);
    const item = focused && key_in(focused);
    const entries = items.map((one, index) => ({ item: one, key: key_of(one), index }));
    const { shown } = this;
    this.shown = entries.map(({ key }) => key);
    cells.arrange(entries, ({ index }) => this.make(index)).settle();
    for (const cell of this.all.slice(items.length)) empty(cell);
    this.shown.slice(0, shown.length).forEach((key, at) => {
      if (key !== shown[at]) note_arrival(this.all[at] as WebElementInstance);
    });
    this.repeated.children = [...this.all];
    // Whoever is in there would go on with another item.
    if (focused && key_in(focused) !== item) (document.activeElement as HTMLElement).blur();
    look_for_pointer();
  }
}

const has_focus = ({ drawn_node }: WebElementInstance): boolean =>
  !!drawn_node?.[0]?.contains(document.activeElement);
