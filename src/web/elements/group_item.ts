/*
 * Makes list cells on web pages: each is a plain box that goes into the canvas of the list holding
 * it and carries its index as a class. When what a cell holds moves, the cell's answer passes that
 * on to the layout of its list.
 */
import component from '@/core/core_elements/components/GroupItemComponent';
import { GroupItem } from '@/core/core_elements/group_item';
import type { OlderListInstance } from '@/core/core_elements/legacy/responsive_v0/lists/older_list_layout';
import type { GroupItem as Cell } from '@/core/core_elements/shared/group_item_node';
import type { WebHalf } from '@/lang/contracts/element_definition';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';

/** On older pages a cell makes room for what it holds, and with it those beside it. */
function child_movement(cell: WebElementInstance, movement?: number): void {
  const list = (cell.element as Cell).repeating_instance as OlderListInstance;
  // A list without such a layout or heights is left alone; a missing movement is passed on as 0.
  list.repeating_group_layout?.heights?.move(cell, movement ?? 0);
}

/** The cells of lists. */
export const group_item: WebHalf = {
  solid_component: component,
  get_html: () => '<div></div>',
  get_children_canvas: ({ drawn_node }) => drawn_node,
  position_canvas: (node, cell) => cell.container?.get_canvas()?.append(node),
  initialize(cell) {
    cell.drawn_node?.addClass(`group-item entry-${cell.state('cell_index')}`);
  },
  answers: {
    ...GroupItem.answers,
    child_movement: (cell, movement) => child_movement(cell as WebElementInstance, movement),
  },
};
