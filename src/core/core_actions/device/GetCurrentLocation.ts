/*
 * Asks the phone for its position and answers with the latitude and longitude, joined to what
 * who_answers() tells.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { leaving_app } from '../utilities/leaving_app';
import { phone } from '../utilities/phone';
import { nothing_given, who_answers } from '../utilities/who_answers';

/** Gives the place where the phone is. */
export const GetCurrentLocation: ActionDefinition = {
  field_names: {},
  ...leaving_app('get_current_location', async () => {
    const position = await phone().getLocationWithPermission(true);
    // No position is an answer of its own, and coords is not read then.
    if (!position) return nothing_given;
    const { latitude: lat, longitude: lng } = position.coords;
    return { ...who_answers(), lat, lng };
  }),
  data_to_refresh: null,
  condition: (root) => root.is_mobile(),
  return_ktype: () => 'geographic_address',
};
