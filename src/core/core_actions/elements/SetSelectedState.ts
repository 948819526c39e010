import type { ActionDefinition } from '@/lang/contracts/action';
import { select } from '../utilities/select';

/** Selects the entries of a list that the given things are. */
export const SetSelectedState: ActionDefinition = {
  field_names: { element_id: {}, value: {} },
  condition: (root) => root.is_mobile(),
  run: select((entries, { value }) => {
    const chosen = new Set<string>(value?.all_ids());
    const ids = entries?.all_ids() ?? [];
    return ids.flatMap((id, index) => (chosen.has(id) ? index + 1 : []));
  }),
};
