/*
 * Writes a backend workflow into the test version by the editor's route, then starts a workflow
 * under "/version-test" that schedules it. The app given to the server has `press` but no `tell`,
 * so the mail can come only from the edited definition.
 */
import { afterAll, expect, test } from 'vitest';
import { shrink_object } from '@/lang/json/shrinks';
import { call } from '../../../test/server_world.ts';
import { actions, tapped, workflow } from '../../../test/workflows.ts';
import { startServer } from '../server.ts';

const press = tapped(['ScheduleAPIEvent', { api_event: 'tell' }]);
const view = { id: 'view', name: 'view', type: 'Page', is_mobile_view: true };
const server = await startServer({
  app: {
    _id: 'shop',
    app_version: 'live',
    settings: { client_safe: { kestro_version: 30 } },
    mobile_views: { view: { ...view, workflows: { press: { id: 'press', ...press } } } },
  },
});
afterAll(() => server.close());

const post = (path: string, body: object, headers = {}) =>
  fetch(server.url + path, { method: 'POST', body: JSON.stringify(body), headers });

test('what is planned in the test version runs there, also when the published app lacks it', async () => {
  const mail = actions(['SendEmail', { to: 'ann@example.com', subject: 'Tested' }]);
  const event = { id: 'tell', ...workflow('APIEvent', {}, mail) };
  const changes = [{ path_array: ['api', 'tell'], body: shrink_object(event) }];
  const edit = { v: 1, appname: 'shop', app_version: 'test', changes };
  // Checked before anything is started, so that a refused write shows here and not as a mail that
  // never comes.
  expect((await post('/appeditor/write', edit, { cookie: server.author() })).status).toBe(200);

  const calls = [call('press')];
  const start = { calls, wait_for: [], timezone_string: 'UTC' };
  const reply = await post('/version-test/workflow/start', start);
  expect((await reply.json())[calls[0]?.server_call_id ?? '']).toMatchObject({
    outcome: 'success',
  });
  // The mail may come after the reply, so it is polled for. An array has to match in length as
  // well, so exactly one is expected.
  await expect.poll(() => server.mails).toMatchObject([{ subject: 'Tested' }]);
});
