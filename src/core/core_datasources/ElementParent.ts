/*
 * Gives the group_data of the parent that get_runtime_parent finds, cast to the type worked out
 * from the element's definition. Without a parent the value is the type's null; without an element
 * there is no run-time type.
 */
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import {
  context_parent_ktype,
  element_parent_ktype,
  get_runtime_parent,
} from '@/lang/evaluation/element_ancestors';
import * as state_keys from '@/lang/evaluation/state_keys';

/** What the nearest group or list around the element shows. */
export const ElementParent: DatasourcePlugin = {
  field_names: {},
  get_ktype: element_parent_ktype,
  get_runmode_ktype: (_stored, { element }) => element && context_parent_ktype(element.element),
  evaluate(_properties, context, ktype) {
    const parent = get_runtime_parent(context);
    return parent ? ktype.cast(parent.state('group_data')) : ktype.get_kestro_null();
  },
  get_unique_string: () => state_keys.ElementParent(),
  is_client_state: () => true,
};
