import type { openAuthSessionAsync as Open } from 'expo-web-browser';
import { stand_ins } from './stand_ins';

export { AuthRequest } from 'expo-auth-session';
export { maybeCompleteAuthSession } from 'expo-web-browser';

/** No browser window comes back to an app's own link scheme, so the user closes it at once. */
export const { openAuthSessionAsync } = stand_ins<{ openAuthSessionAsync: typeof Open }>({
  openAuthSessionAsync: async () => ({ type: 'dismiss' }) as Awaited<ReturnType<typeof Open>>,
});
