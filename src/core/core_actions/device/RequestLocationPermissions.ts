/*
 * Has the phone ask for access to the location and passes on the yes or no as granted.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { leaving_app } from '../utilities/leaving_app';
import { phone } from '../utilities/phone';
import { nothing_given, who_answers } from '../utilities/who_answers';

/** Asks whether the app may know where the phone is. */
export const RequestLocationPermissions: ActionDefinition = {
  field_names: {},
  ...leaving_app('request_location_permissions', async () => {
    const granted = await phone().requestLocationPermissions(true);
    // A refusal is an answer too: false comes back as granted, while a non-boolean counts as
    // nothing given.
    return typeof granted === 'boolean' ? { ...who_answers(), granted } : nothing_given;
  }),
  data_to_refresh: null,
  condition: (root) => root.is_mobile(),
  return_ktype: () => 'boolean',
};
