/*
 * Sends the wanted page to a list; the refresh hook is the one that ListShowNext uses, too.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { send_to_target } from '../utilities/send_to_target';
import { clear_rg_pagination_frozen_states } from '../utilities/shown_data';

export const ListGoToPage: ActionDefinition = {
  field_names: { element_id: {}, page: {} },
  run: send_to_target('go_to_page', ({ page }) => page),
  data_to_refresh: clear_rg_pagination_frozen_states,
};
