/*
 * Sends show_next to a list with the wrap_around setting as its value; fields and refresh hook
 * come from shared helpers.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { field_names_show_previous_next } from '../utilities/paging';
import { send_to_target } from '../utilities/send_to_target';
import { clear_rg_pagination_frozen_states } from '../utilities/shown_data';

export const ListShowNext: ActionDefinition = {
  field_names: field_names_show_previous_next,
  run: send_to_target('show_next', ({ wrap_around }) => wrap_around),
  data_to_refresh: clear_rg_pagination_frozen_states,
};
