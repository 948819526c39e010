/*
 * Climbs from the element to the GroupItem around it and reads that cell's index; without a cell
 * the result is the type's null. A separate check reports expressions placed where no such cell
 * can be expected.
 */
import { LIST_TYPES } from '@/constants/mobile';
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import {
  get_runmode_element_ancestor_instance,
  get_runtime_parent,
} from '@/lang/evaluation/element_ancestors';
import type { Instance } from '@/lang/evaluation/instance';
import * as state_keys from '@/lang/evaluation/state_keys';
import { is } from '@/lang/nodes';

const repeating = ['RepeatingGroup', 'TableCrossAxis', ...LIST_TYPES];

/** The place of the cell around the element, counted from 1. */
export const CurrentCellsIndex: DatasourcePlugin = {
  field_names: {},
  get_ktype: () => 'number',
  get_runmode_ktype: () => 'number',
  evaluate(_properties, context, ktype) {
    const own: Instance | undefined = context.element;
    // An element that is itself a cell starts the search. Starting at its parent would pass it by
    // and find an outer cell or none.
    const start = own?.element.type() === 'GroupItem' ? own : get_runtime_parent(context);
    const cell = get_runmode_element_ancestor_instance('GroupItem', start);
    return cell?.state('cell_index') ?? ktype.get_kestro_null();
  },
  get_unique_string: () => state_keys.CurrentCellsIndex(),
  is_client_state: () => true,

  // Null means that there is no error. Without a context element both tests fail, and the message
  // is given.
  check_for_errors(_get_property, node) {
    const element = node.context_element();
    if (repeating.some((type) => element?.parents?.(type).length > 0)) return null;
    // Who presses a list presses one of its cells.
    if (is(node.owner, 'WorkflowObject') && repeating.includes(element?.type())) return null;
    return 'You are trying to get the cell index, but this is not in the context of a repeating group, table, or list';
  },
};
