import { when_user_changes } from '@/db/current_uid';

let changes = 0;
when_user_changes(() => {
  changes++;
});

/** Gives what tells later whether the phone is still this user's: replies may be meant for him alone. */
export function same_user(): () => boolean {
  const before = changes;
  return () => changes === before;
}
