/*
 * Follows one refused login all the way: a real location service posts it to a local server, the
 * failure is logged, and the test reads the log entry that the server receives. The secrets must
 * be gone from it, while the email and the code of the error stay.
 */
import { lib_of } from '../../test/lib';
import '@/mobile/prelude';
import { afterAll, expect, test, vi } from 'vitest';
import { current_user, instance } from '@/db/client_db';
import { set_global_lib } from '@/lib';
import { log, register_logger } from '@/logger';
import { LocationService } from '@/mobile/services/LocationService';
import type { KestroError } from '@/u/shared/errors';
import { startServer } from '../../example/server/server.ts';
import { NodeXMLHttpRequest } from '../../test/xml_http_request.ts';
import * as client_logger from './client_logger';

vi.stubGlobal('XMLHttpRequest', NodeXMLHttpRequest);
const client_log: Request[] = [];
const server = await startServer({
  watch: (request) => request.url.endsWith('/bug/client_log') && client_log.push(request),
});
afterAll(() => server.close());

test('the log tells of a refused login without the password, the session or frozen secrets', async () => {
  const location = new LocationService(`${server.url}/version-test`);
  const app = () => ({ get_public_setting: () => null });
  const services = { app, location, db_instance: instance, current_user, workflow: {} };
  set_global_lib(lib_of({ ...services, appname: () => 'example', app_version: () => 'test' }));
  register_logger(client_logger);
  vi.spyOn(console, 'error').mockReturnValue();

  // The answer repeats the password in its message and sets a session cookie, so the secrets come
  // from the response as well as from the request.
  server.misbehave({
    path: '/workflow/start',
    status: 400,
    headers: { 'set-cookie': 'session=1' },
    body: { message: 'No user has the password correct horse' },
  });
  // The secret is listed under `secure_list` and stands again in `state`, where only its value
  // gives it away.
  const frozen = { other_data: { secure_list: ['battery staple'] }, state: 'battery staple' };
  const login = {
    email: 'ann@example.org',
    password: 'correct horse',
    calls: [{ client_state: frozen }],
  };
  const failure = await new Promise<KestroError>((resolve) => {
    location.post('server://workflow/start', login, (error) => resolve(error as KestroError));
  });
  log(failure);

  // `log` returns before its post has arrived, so the test waits for it.
  await expect.poll(() => client_log).toHaveLength(1);
  const [entry] = client_log;
  const text = (await entry?.text()) ?? '';
  expect(text).not.toMatch(/correct horse|battery staple|session=1/);
  const { message, data } = JSON.parse(text);
  expect(message).toBe('unexpected server response');
  // The request's data is a JSON text within the JSON entry and has to be parsed again.
  expect(JSON.parse(data.request_data.data).email).toBe('ann@example.org');
  expect(entry?.headers.get('x-kestro-fiber-id')).toBe(failure.args.code);
});
