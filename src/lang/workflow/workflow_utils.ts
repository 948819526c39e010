import type { FieldRecord } from '@/lang/contracts/fields';
import { with_parts } from '@/lang/expression_utils';
import { S } from '@/lang/json/shrinks';
import { new_workflow_item } from '@/lang/nodes/node_registry';
import {
  make_filter,
  type NodeFilter,
  type RawNode,
  raw_children,
  raw_properties,
} from '@/lang/nodes/raw_utilities';

/** The expressions in the properties of one event or action. */
export function find_my_expressions(item: RawNode | undefined, filter?: NodeFilter): RawNode[] {
  if (!item) return [];
  const passes = make_filter(filter);
  return raw_properties(item, new_workflow_item).flatMap((property) =>
    with_parts(property, passes),
  );
}

/** Those of the event and of all its actions. */
export function event_find_expressions(event: RawNode | undefined, filter?: NodeFilter): RawNode[] {
  if (!event) return [];
  return [event, ...raw_children(event, S.actions)].flatMap((item) =>
    find_my_expressions(item, filter),
  );
}

/** The fields that every event has beside those of its type. */
export const getCommonFieldNames = (): Record<string, FieldRecord> => ({
  condition: { prop_type: 'SKIP' },
  event_color: { default: 'grey', only_edit_mode: true },
  wf_folder: { only_edit_mode: true },
});
