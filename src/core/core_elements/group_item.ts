import { STATE_NOT_READY } from '@/constants/elements';
import type { ElementInstance } from '@/core/element_instance';
import { leave_namespaces } from '@/core/element_instance/namespaces';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import { type Key, MakeKey } from '@/u/shared/async/k_async';
import * as k_object from '@/u/shared/k_object';
import { reset_inputs_and_groups } from './core_elements_utilities/element_utils';
import type { GroupItem as GroupItemNode } from './shared/group_item_node';
import { plain_element } from './shared/plain_element';

const workflow_keys = new WeakMap<ElementInstance, Key>();

/** Of a cell. Its list turns it when the view has loaded. */
function can_register_workflows(instance: ElementInstance): Key {
  const known = workflow_keys.get(instance);
  if (known) return known;
  const key = MakeKey(null, '_can_register_workflow_key');
  workflow_keys.set(instance, key);
  return key;
}

/** Shows an item in the cell, which is then found under the item's id. */
function set_group_data(instance: ElementInstance, value: AuthorValue = null): void {
  const node = instance.element as GroupItemNode;
  node.instance ??= instance;
  instance.state('group_data', value);
  const known_id = node.id();
  node.update_id(value !== STATE_NOT_READY);
  if (node.id() !== known_id) {
    // Else a cell that often moves, or shows other items, would leave a trail of names.
    if (node.shown !== null) leave_namespaces(instance);
    instance.parent()?.add_to_namespace(instance);
  }
  if (value === STATE_NOT_READY || k_object.compare(value, node.shown)) return;
  const is_first = node.shown === null;
  node.shown = value;
  if (!is_first) reset_inputs_and_groups(instance, true);
}

/** One cell of a list. Lists show thousands, so the type answers for them where it can. */
export const GroupItem: ElementDefinition = {
  ...plain_element,
  can_defer_drawing: false,
  always_visible: true,
  contains_group_data: true,
  added_to_container: true,
  can_have_children: true,
  change_cursor_style_if_clickable: false,
  default_group_data: () => STATE_NOT_READY,
  can_register_workflows,
  get_private_messages: () => ['child_movement', 'child_shown'],
  register(instance) {
    instance.split_namespace();
    instance.state('group_data', STATE_NOT_READY);
  },
  // A cell has no data of its own to go back to.
  answers: { set_group_data, reset_group: reset_inputs_and_groups },
};
