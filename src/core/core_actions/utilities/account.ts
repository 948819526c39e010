import { get_remember_email_key } from '@/client/login_utilities';
import type { AuthorValue } from '@/lang/contracts/values';
import { Message } from '@/lang/evaluation/state_keys';
import { or_throw } from '@/lib';
import { log } from '@/logger';
import { local_storage_put } from '@/u/client_storage';
import { apply_default_fields, pre_process_properties } from './generic_actions_utilities';

/** The next login starts with this address. Where the device keeps nothing, it starts empty. */
export function remember_email(email: string): void {
  try {
    local_storage_put(get_remember_email_key(), { email });
  } catch (failure) {
    log(failure);
  }
}

/** What the current user has changed is read from the server. */
export function reload_current_user(): void {
  const { db_instance, current_user } = or_throw();
  db_instance().flush(current_user()._id());
}

/** The frozen value of one of the user's fields. */
export const refresh_field = (
  user: AuthorValue,
  message: string,
  value: AuthorValue,
): Record<string, AuthorValue> => ({
  [Message({ prev: user, message, prior_ktype_id: 'user' })]: value,
});

/** The fields of a new user. */
export function fields_of_new_user(properties: AuthorValue): AuthorValue {
  pre_process_properties(properties, 'changes', 'user');
  return apply_default_fields('changes', 'user', properties);
}
