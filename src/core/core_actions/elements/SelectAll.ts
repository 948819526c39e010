/*
 * Selects all entries by position, counted from 1: three entries give [1, 2, 3], none gives [].
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { select } from '../utilities/select';

export const SelectAll: ActionDefinition = {
  field_names: { element_id: {} },
  condition: (root) => root.is_mobile(),
  run: select((entries) => Array.from({ length: entries?.length() ?? 0 }, (_, index) => index + 1)),
};
