/*
 * Registers the phone for push notifications and answers with the token and the device type that
 * the registration yields.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { pushNotificationsEnabled } from '@/shared/query_feature_flags';
import { leaving_app } from '../utilities/leaving_app';
import { phone } from '../utilities/phone';
import { nothing_given, who_answers } from '../utilities/who_answers';

/** Asks whether the app may send notices, and tells the server where to. */
export const RequestPushNotificationPermissions: ActionDefinition = {
  field_names: {},
  ...leaving_app('request_push_notification_permissions', async () => {
    const registered = await phone().registerForPushNotifications();
    // Without a registration there is no token to pass on.
    if (!registered) return nothing_given;
    return { ...who_answers(), token: registered.token, device_type: registered.type };
  }),
  data_to_refresh: null,
  // The feature flag is asked at each call, and a root that is not mobile is refused even with the
  // flag on.
  condition: (root) => pushNotificationsEnabled() && root.is_mobile(),
  return_ktype: () => 'boolean',
};
