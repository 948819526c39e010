import { or_throw } from '@/lib';
import { log } from '@/logger';
import { local_storage_get, local_storage_put } from '@/u/client_storage';

/** The token of the last link that led to a new password. */
const key = () => `_kestro_spent_password_link_${or_throw().appname()}`;

/** Phones hand a link that once opened the app to later starts, too. */
export const is_spent = (token: string | undefined): boolean =>
  !!token && local_storage_get(key(), true) === token;

/** The link that opened the app has done its work. Where the device keeps nothing, it opens again. */
export function spend_link(): void {
  const token = or_throw().native_bridge?.mobilePasswordResetToken;
  try {
    if (token) local_storage_put(key(), token, false, true, true);
  } catch (failure) {
    log(failure);
  }
}
