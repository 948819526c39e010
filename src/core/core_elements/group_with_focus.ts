/*
 * Extends the shared group definition with a hidden start and one more field, information, while
 * keeping all the group's own fields.
 */
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { group_element_definition } from './shared/groups';

/** What a group focus was in older apps. */
export const GroupWithFocus: ElementDefinition = {
  ...group_element_definition,
  display: 'Group Focus (old)',
  starts_hidden: true,
  get_private_messages: () => ['child_movement', 'position_element'],
  field_names: { ...group_element_definition.field_names, information: { no_states: true } },
};
