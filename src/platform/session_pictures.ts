import { fromUint8Array } from 'js-base64';
import { Platform } from 'react-native';

/**
 * The picture as a data address, asked for with the cookies of the user's session; nothing when that
 * gives no picture. An iPhone's picture views send these cookies by themselves.
 */
export async function load_in_session(address: string): Promise<string | undefined> {
  if (Platform.OS !== 'android') return undefined;
  const reply = await fetch(address, { credentials: 'include' });
  const type = reply.headers.get('content-type') ?? '';
  if (!reply.ok || !type.startsWith('image/')) return undefined;
  return `data:${type};base64,${fromUint8Array(new Uint8Array(await reply.arrayBuffer()))}`;
}
