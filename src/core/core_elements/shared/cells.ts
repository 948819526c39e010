import type { ElementInstance } from '@/core/element_instance';
import { page_loaded_key } from '@/u/client/page_loaded';
import { WaitFor } from '@/u/shared/async/k_async';
import { GroupItem } from './group_item_node';

/** A cell that shows nothing yet: the one at that place, from 0, of all that repeat the element. */
export function make_cell(
  repeated: ElementInstance,
  index: number,
  data_instance?: ElementInstance,
  height = 0,
): ElementInstance {
  const node = new GroupItem(repeated, height, index, data_instance);
  const cell = repeated.make(node);
  cell._is_visible_me = true;
  node.instance = cell;
  cell.state('cell_index', index + 1);
  return cell;
}

/** What stands in the cell may run its workflows, as soon as the page is loaded. */
export const release_workflows = (cell: ElementInstance): void =>
  WaitFor(page_loaded_key, () => cell.can_register_workflows()?.turn());
