import { STATE_NOT_READY } from '@/constants/elements';
import { CLICKABLE_ELEMENT } from '@/constants/runmode';
import { run_element_workflow } from '@/core/core_elements/core_elements_utilities/element_workflows';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { WaitFor } from '@/u/shared/async/k_async';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { close_opened, make_cell, release_workflows } from '../../shared/cells';
import { key_of } from '../../shared/lists';

/**
 * The cells of a repeated element, in their order. They are made as items come, show whatever item has
 * their place, and stay when the list becomes shorter.
 */
export class Cells {
  private readonly repeated: WebElementInstance;
  private readonly data: WebElementInstance;
  /** What each cell shows; equal for equal items. */
  private readonly shown: unknown[] = [];

  constructor(repeated: WebElementInstance, data: WebElementInstance) {
    this.repeated = repeated;
    this.data = data;
    repeated.children = [];
  }

  get all(): readonly WebElementInstance[] {
    return this.repeated.current_children as readonly WebElementInstance[];
  }

  /** One to be measured before there is an item. */
  add_empty(): void {
    if (!this.all.length) this.add().message('set_group_data', STATE_NOT_READY);
  }

  /** Cells learn of their items before they are drawn, and only of those that are new to them. */
  show(items: readonly AuthorValue[]): void {
    items.forEach((item, at) => {
      const cell = this.all[at] ?? this.add();
      const key = key_of(item);
      const is_first = at >= this.shown.length;
      if (!is_first && this.shown[at] === key) return;
      if (is_first) release_workflows(cell);
      else close_opened(cell);
      this.shown[at] = key;
      cell.message('set_group_data', item);
    });
  }

  private add(): WebElementInstance {
    const { repeated, data } = this;
    const cell = make_cell(repeated, this.all.length, data) as WebElementInstance;
    repeated.children.push(cell);
    cell.register_self(data);
    cell.create_draw_signals();
    cell.start_draw_tree();
    this.answer_clicks(cell);
    return cell;
  }

  /** A click on a cell is one on what it repeats, for the item that it shows. */
  private answer_clicks(cell: WebElementInstance): void {
    const { repeated } = this;
    const workflows = repeated.element.get_related_workflows('ButtonClicked');
    const { debugger: workflow_debugger } = or_throw().workflow;
    if (!repeated.run_mode() || !(workflows.length || workflow_debugger)) return;
    WaitFor(cell.get_skeleton_ready_key(), () => {
      const node = cell.drawn_node?.[0];
      if (workflows.length) node?.classList.add(CLICKABLE_ELEMENT);
      node?.addEventListener('click', (event) => {
        if (workflow_debugger?.elementClicked?.(repeated, repeated.get_partial())) return;
        run_element_workflow(cell, 'ButtonClicked', event, workflows);
      });
    });
  }
}
