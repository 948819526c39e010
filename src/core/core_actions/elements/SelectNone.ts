/*
 * Clears the selection by giving select an empty list of positions.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { select } from '../utilities/select';

export const SelectNone: ActionDefinition = {
  field_names: { element_id: {} },
  condition: (root) => root.is_mobile(),
  run: select(() => []),
};
