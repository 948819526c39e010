/*
 * Answers as a device whose user has refused notifications for good, so callers take their usual
 * path after a refusal. Tests can replace each answer through `stand_ins`.
 */
import { stand_ins } from './stand_ins';

const refused = {
  status: 'denied',
  granted: false,
  canAskAgain: false,
  expires: 'never',
} as Awaited<ReturnType<typeof import('./push')['getNotificationPermissionsAsync']>>;

export const {
  addPushTokenListener,
  getDevicePushTokenAsync,
  getNotificationPermissionsAsync,
  requestNotificationPermissionsAsync,
  setNotificationHandler,
} = stand_ins<typeof import('./push')>({
  getNotificationPermissionsAsync: async () => refused,
  requestNotificationPermissionsAsync: async () => refused,
  async getDevicePushTokenAsync() {
    throw new Error('Notifications are not allowed');
  },
  // Callers still get a subscription that they can remove.
  addPushTokenListener: () => ({ remove() {} }),
  setNotificationHandler() {},
});
