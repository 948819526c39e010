/*
 * Checks with real requests how the server treats what comes in: which paths it refuses, whose
 * address and scheme it believes, which address its mails name, and who may frame its pages. Each
 * test puts its server into a shared variable, and the hook after each test closes the one that is
 * there. A test that starts a second server therefore closes the first itself.
 */
import { afterEach, expect, test } from 'vitest';
import { call } from '../../test/server_world.ts';
import { actions, workflow } from '../../test/workflows.ts';
import { definition } from '../app/definition.ts';
import { value } from '../app/stored_forms.ts';
import { CLIENT_ADDRESS } from './incoming.ts';
import { type RunningServer, startServer } from './server.ts';

let server: RunningServer;
afterEach(() => server.close());

test('what is for tests alone answers when the server was started for them', async () => {
  // fetch throws when a GET has a body, so that one goes without.
  const ask = (path: string, method = 'POST') =>
    fetch(server.url + path, { method, ...(method === 'POST' && { body: '{"path":"/"}' }) });
  const all = async () =>
    Promise.all([ask('/misbehave'), ask('/devices', 'GET'), ask('/publish')]).then((replies) =>
      replies.map(({ status }) => status),
    );
  // A proxy on this machine asks for everybody.
  server = await startServer();
  expect(await all()).toEqual([403, 403, 403]);
  await server.close();
  server = await startServer({ for_tests: true });
  // The gate refuses with 403, so a 400 shows that /publish was let through and only then turned
  // down.
  expect(await all()).toEqual([200, 200, 400]);
});

test('only a proxy that the server was told of tells who asks, and by which scheme', async () => {
  const seen: Array<string | null> = [];
  // Each request adds two entries, first its scheme and then the client's address.
  const watch = ({ url, headers }: Request) =>
    void seen.push(new URL(url).protocol, headers.get(CLIENT_ADDRESS));
  // The client also sends CLIENT_ADDRESS itself, which read_request must overwrite with what it
  // has found out.
  const ask = () =>
    fetch(`${server.url}/user/hi`, {
      method: 'POST',
      headers: {
        'x-forwarded-for': '198.51.100.1, 203.0.113.7',
        'x-forwarded-proto': 'https',
        [CLIENT_ADDRESS]: '198.51.100.1',
      },
    });
  server = await startServer({ watch });
  await ask();
  await server.close();
  server = await startServer({ watch, address_header: 'X-Forwarded-For' });
  await ask();
  // Without address_header the forwarded headers count for nothing, which leaves the plain
  // connection from 127.0.0.1. With it the scheme is https, and of the two forwarded addresses the
  // last one is taken.
  expect(seen).toEqual(['http:', '127.0.0.1', 'https:', '203.0.113.7']);
});

test('behind a proxy mails lead to where phones find the server, and a new version of the app is there', async () => {
  const home = value('PageData', { name: 'Website Home' });
  const mail = actions(['SendEmail', { to: 'ann@example.com', subject: home }]);
  const tap = { id: 'tap', ...workflow('ButtonClicked', {}, mail) };
  const view = { id: 'view', name: 'view', type: 'Page', is_mobile_view: true };
  const app = {
    _id: 'shop',
    app_version: 'live',
    settings: { client_safe: { kestro_version: 30 } },
    mobile_views: { view: { ...view, workflows: { tap } } },
  };
  // The requests below go to server.url, so the mail can have the other address only from this
  // option.
  server = await startServer({ address: 'https://shop.example/', app });
  const calls = [call('tap')];
  await fetch(`${server.url}/workflow/start`, {
    method: 'POST',
    headers: { 'x-kestro-r': 'https://shop.example/' },
    body: JSON.stringify({ calls, wait_for: [], timezone_string: 'UTC' }),
  });
  expect(server.mails).toMatchObject([{ subject: 'https://shop.example/' }]);

  server.serve({ ...app, note: 2 });
  const newest = `${server.url}/api/1.1/mobile/app-metadata?currentTimestamp=1`;
  expect(await (await fetch(newest)).json()).toEqual({
    timestamp: expect.any(Number),
    last_change: expect.any(Number),
  });
});

test('pages are shown in frames of their own site, or of all when the author allows it', async () => {
  server = await startServer();
  const login = `${server.url}/api/1.1/mobile/browser-login?redirect_uri=${server.url}`;
  const frames = async () => (await fetch(login)).headers.get('content-security-policy');
  expect(await frames()).toBe("frame-ancestors 'self'");
  const { client_safe } = definition.settings ?? {};
  const settings = { client_safe: { ...client_safe, allow_iframe: true } };
  server.serve({ ...definition, settings });
  // When framing is allowed the header is missing altogether, not just wider.
  expect(await frames()).toBeNull();
});
