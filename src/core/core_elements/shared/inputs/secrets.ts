import type { ElementInstance } from '@/core/element_instance';
import { or_throw } from '@/lib';
import { record_of } from './record';

/** Whoever holds the device after this user must not come in by the password that he has typed. */
export function forget_at_log_out(secret: ElementInstance): void {
  const record = record_of(secret);
  if (record.is_emptied_at_log_out) return;
  record.is_emptied_at_log_out = true;
  let was_logged_in = false;
  secret.autorun(() => {
    const is_logged_in = or_throw().current_user().is_logged_in();
    if (was_logged_in && !is_logged_in) secret.message('reset_input');
    was_logged_in = is_logged_in;
  });
}
