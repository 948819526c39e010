/*
 * Runs workflows against a stubbed device storage and server, and checks what `post_change` leaves
 * on the device before and after the reply. The storage stub gathers the written texts in
 * `written` and the keys that remain in `kept`; some tests hold the reply back to look in between.
 */
import '@/mobile/prelude';
import { beforeEach, expect, test, vi } from 'vitest';
import '@/core/core_elements';
import { told_by } from '../../../example/app/stored_forms.ts';
import { open_workflows, set_state, tapped } from '../../../test/workflows.ts';

/** What was written to the device. */
const written = vi.fn();
const kept = new Set<string>();
vi.stubGlobal('local_storage_fallback', (method: string, key = '', text?: string) => {
  if (!key.includes('unsaved_change_')) return;
  if (method === 'set') written(text);
  if (method === 'set') kept.add(key);
  if (method === 'remove') kept.delete(key);
});
// `kept` is not cleared: the log-out test counts on finding no key left by an earlier one.
beforeEach(() => written.mockClear());

test.each([
  [false, 'is kept until the server has it'],
  [true, 'is not to be found on the device when it is a password'],
])('what is typed (secret: %s) %s', async (secret) => {
  const typed = told_by('typed', 'get_data');
  const send = tapped(['Send'], set_state('text', typed));
  const opened = open_workflows(
    { send },
    {
      states: { text: 'text' },
      elements: { typed: { type: 'Field', properties: { secret } } },
      definitions: { 'Action:Send': { field_names: {}, server_method: 'send_email' } },
    },
  );
  opened.find('typed').state('value', 'battery staple');
  await opened.run('send');
  await expect.poll(() => opened.requests).toHaveLength(1);
  expect(JSON.stringify(opened.requests)).toContain('battery staple');
  // Both values reach the server, but a secret change gets no key, so nothing of it is written.
  expect(written.mock.calls.length > 0).toBe(!secret);
});

test('a log-out is not sent again by an app that ends as soon as it is answered', async () => {
  const leave = tapped(['LogOut']);
  const opened = open_workflows({ leave });
  let answer = () => {};
  opened.answer(() => new Promise((resolve) => (answer = () => resolve({ outcome: 'success' }))));
  const run = opened.run('leave');
  await expect.poll(() => opened.requests).toHaveLength(1);
  expect(kept.size).toBe(1);
  answer();
  await run;
  // Not polled: `forget` has to write the removal at once, before the run hears of the reply. A
  // delayed one would leave 1 here.
  expect(kept.size).toBe(0);
});

test('what waits for a call that the server has refused is kept without it', async () => {
  const step = () => tapped(['Send']);
  const opened = open_workflows(
    { first: step(), second: step() },
    { definitions: { 'Action:Send': { field_names: {}, server_method: 'send_email' } } },
  );
  const refusals: Array<() => void> = [];
  opened.answer(() => new Promise((_, reject) => refusals.push(() => reject(new Error('No')))));
  const runs = [opened.run('first')];
  await expect.poll(() => refusals).toHaveLength(1);
  runs.push(opened.run('second'));
  await expect.poll(() => refusals).toHaveLength(2);
  const [first = '', second] = opened.requests.map(({ calls }) => calls[0]?.server_call_id);
  const last_kept = () => String(written.mock.lastCall);
  await expect.poll(() => last_kept()).toContain(second);
  // The first id stands in the second request's `wait_for`.
  expect(last_kept()).toContain(first);

  refusals[0]?.();
  // The refusal puts the first id into `failed_calls`, and the second request is written anew with
  // `wait_for` stripped of it; its own id stays.
  await expect.poll(() => last_kept()).not.toContain(first);
  expect(last_kept()).toContain(second);
  refusals[1]?.();
  await Promise.allSettled(runs);
});
