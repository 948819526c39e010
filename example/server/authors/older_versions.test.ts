/*
 * Starts a server with one definition, serves another in its place, and posts a workflow start
 * that names the number of the first. The mails show from which of the two each scheduled workflow
 * was taken.
 */
import { afterAll, expect, test } from 'vitest';
import { call } from '../../../test/server_world.ts';
import { actions, tapped, workflow } from '../../../test/workflows.ts';
import { number_of } from '../../app/version_number.ts';
import { startServer } from '../server.ts';

const mail = (subject: string) => actions(['SendEmail', { to: 'ann@example.com', subject }]);
const event = (id: string, subject: string) => ({
  [id]: { id, ...workflow('APIEvent', {}, mail(subject)) },
});
const press = tapped(
  ['ScheduleAPIEvent', { api_event: 'gone' }],
  ['ScheduleAPIEvent', { api_event: 'mended' }],
);
const view = { id: 'view', name: 'view', type: 'Page', is_mobile_view: true };
const newest = {
  _id: 'shop',
  app_version: 'live',
  settings: { client_safe: { kestro_version: 30 } },
  mobile_views: { view: { ...view, workflows: {} } },
  api: event('mended', 'Mended'),
};
/**
 * `press` and `gone` are only here, while `mended` is in both with different subjects. So "Thanks"
 * proves the way back to this definition, and "Mended" instead of "Broken" proves that the newest
 * goes first wherever it has the workflow too.
 */
const older = {
  ...newest,
  mobile_views: { view: { ...view, workflows: { press: { id: 'press', ...press } } } },
  api: { ...event('gone', 'Thanks'), ...event('mended', 'Broken') },
};
const server = await startServer({ app: older });
afterAll(() => server.close());

test('a backend workflow that only an older version has runs when a phone of that version plans it', async () => {
  server.serve(newest);
  const calls = [call('press')];
  const app_last_change = String(number_of(older));
  const start = { calls, wait_for: [], timezone_string: 'UTC', app_last_change };
  await fetch(`${server.url}/workflow/start`, { method: 'POST', body: JSON.stringify(start) });
  const subjects = () => server.mails.map(({ subject }) => subject);
  await expect.poll(subjects).toEqual(['Thanks', 'Mended']);
});
