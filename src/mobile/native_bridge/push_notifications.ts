/*
 * Gets the device's push token, remembers the latest one and tells the server when it changes.
 * Registering may ask the user and only hands the token back, while the handling set up at the
 * start never asks, but listens for changes and posts them. Both write the same variable, and a
 * token equal to it is not posted, so whoever registers has to pass the token on.
 */
import { or_throw } from '@/lib';
import { error } from '@/logger';
import { getEnvironment } from '@/mobile/environment';
import * as device from '@/platform/push';
import { ensure_kestro_error } from '@/u/shared/errors';

type DeviceToken = Awaited<ReturnType<typeof device.getDevicePushTokenAsync>>;
type Permission = Awaited<ReturnType<typeof device.getNotificationPermissionsAsync>>;

export interface PushToken {
  token: string;
  type: string;
}

/** The system's answer for notifications that arrive quietly and wait for the user's judgement. */
const PROVISIONAL = 3;

/**
 * Undefined until a token is first obtained; it also serves as the old token in the next post.
 */
let current: PushToken | undefined;

device.setNotificationHandler({
  handleNotification: async () => ({
    shouldShowBanner: true,
    shouldShowList: true,
    shouldPlaySound: false,
    shouldSetBadge: false,
  }),
});

/** Gives null when the user wants no notifications, or inside the preview app, which has its own. */
export async function registerForPushNotifications(): Promise<PushToken | null> {
  if (in_preview_app()) return null;
  // The user is asked only if the present permission doesn't suffice. A provisional one does,
  // although its granted flag is false.
  const is_allowed =
    allows(await device.getNotificationPermissionsAsync()) ||
    allows(await device.requestNotificationPermissionsAsync());
  if (!is_allowed) return null;
  current = to_record(await device.getDevicePushTokenAsync());
  return current;
}

export const getPushNotificationToken = (): PushToken | undefined => current;

/** Keeps the app's server informed of this device's token. Gives a function that ends it. */
export function setupPushNotificationHandling(): () => void {
  if (in_preview_app()) return () => {};
  // Subscribed before the token is fetched, so that a change in between isn't missed. If both
  // bring the same token, the second is dropped.
  const subscription = device.addPushTokenListener(update_and_send);
  send_token_if_allowed().catch(report);
  return () => subscription.remove();
}

async function send_token_if_allowed(): Promise<void> {
  if (!allows(await device.getNotificationPermissionsAsync())) return;
  update_and_send(await device.getDevicePushTokenAsync());
}

function update_and_send(found: DeviceToken): void {
  const next = to_record(found);
  if (next.token === current?.token) return;
  // Built before the variable is overwritten, or the old token would equal the new one. With A
  // remembered and B found, it holds B and the old token A; at the first token the old one is
  // undefined.
  const registration = { token: next.token, oldToken: current?.token, type: next.type };
  current = next;
  or_throw().location.post(
    'server://api/1.1/mobile/update-user-device',
    registration,
    (failure) => {
      if (failure) report(failure);
    },
  );
}

const to_record = ({ data, type }: DeviceToken): PushToken => ({ token: data, type });
const allows = ({ granted, ios }: Permission) => granted || ios?.status === PROVISIONAL;
const in_preview_app = () => getEnvironment().executionEnvironment === 'ostrel';
const report = (failure: unknown) => error(ensure_kestro_error(failure));
