/*
 * Merges one step in which both authors changed `to`, while the subject was changed only by the
 * author and the body only by the colleague.
 */
import { expect, test } from 'vitest';
import { merged_steps } from './workflow_steps';

test('two authors may edit a step, but no expression is made of what both have written', () => {
  const step = (to: object, subject: string, body: string) => ({
    0: { id: 'mail', properties: { to, subject, body } },
  });
  const user = { type: 'CurrentUser', next: { name: 'email' } };
  const before = step(user, 'Hello', 'How are you?');
  const after = step({ ...user, next: { name: 'partner' } }, 'Bye', 'How are you?');
  const now = step({ ...user, type: 'CurrentPageItem' }, 'Hello', 'See you');
  // `to` lies below the two shared levels, so the author's value replaces it whole and
  // CurrentPageItem is dropped.
  expect(merged_steps(before, after, now)).toEqual(
    step({ type: 'CurrentUser', next: { name: 'partner' } }, 'Bye', 'See you'),
  );
});
