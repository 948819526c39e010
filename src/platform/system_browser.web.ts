import * as library from 'expo-auth-session';
import type { openAuthSessionAsync as Open } from 'expo-web-browser';
import { stand_ins } from './stand_ins';

export { maybeCompleteAuthSession } from 'expo-web-browser';

/** No browser window comes back to an app's own link scheme, so the user closes it at once. */
const { openAuthSessionAsync } = stand_ins<{ openAuthSessionAsync: typeof Open }>({
  openAuthSessionAsync: async () => ({ type: 'dismiss' }) as Awaited<ReturnType<typeof Open>>,
});

export class AuthRequest extends library.AuthRequest {
  override async promptAsync(
    discovery: library.AuthDiscoveryDocument,
  ): Promise<library.AuthSessionResult> {
    const address = await this.makeAuthUrlAsync(discovery);
    const result = await openAuthSessionAsync(address, this.redirectUri);
    if (result.type === 'success') return this.parseReturnUrl(result.url);
    return { type: result.type } as library.AuthSessionResult;
  }
}
