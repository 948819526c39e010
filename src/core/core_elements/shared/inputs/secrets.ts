import type { ElementInstance } from '@/core/element_instance';
import { or_throw } from '@/lib';

const watched = new WeakSet<ElementInstance>();

/** Whoever holds the device after this user must not come in by the password that he has typed. */
export function forget_at_log_out(secret: ElementInstance): void {
  if (watched.has(secret)) return;
  watched.add(secret);
  let was_logged_in = false;
  secret.autorun(() => {
    const is_logged_in = or_throw().current_user().is_logged_in();
    if (was_logged_in && !is_logged_in) secret.message('reset_input');
    was_logged_in = is_logged_in;
  });
}
