import { afterAll, expect, test } from 'vitest';
import { example_reader } from './first_things.ts';
import { startServer } from './server.ts';

const server = await startServer();
afterAll(() => server.close());
const ask = (path: string, init?: RequestInit) =>
  fetch(server.url + path, { redirect: 'manual', ...init });

test('a picture is stored under its own name, once its upload was granted', async () => {
  const pixel = new File(['pixel'], '../a b?.png', { type: 'image/png' });
  const announce = (token: string) =>
    ask('/fileupload/getpresignedurls', {
      method: 'POST',
      body: JSON.stringify({
        ...{ file_names: [pixel.name], file_sizes: [pixel.size], content_types: [pixel.type] },
        token,
      }),
    });
  expect((await announce('guessed')).status).toBe(403);
  const [{ url, fields, file_url }] = await (await announce(server.upload_token())).json();
  expect(file_url).toMatch(/\/a%20b%3F\.png$/);
  const form = new FormData();
  for (const [name, value] of Object.entries(fields)) form.append(name, String(value));
  form.append('file', pixel);
  expect((await fetch(url, { method: 'POST', body: form })).status).toBe(204);
  expect(await (await fetch(file_url)).text()).toBe('pixel');
});

test('the login page gives its code to the app alone', async () => {
  const { email, password } = example_reader;
  const log_in = (redirect_uri: string, given: string) =>
    ask(`/api/1.1/mobile/browser-login?${new URLSearchParams({ redirect_uri, state: 's' })}`, {
      method: 'POST',
      body: new URLSearchParams({ email, password: given }),
    });
  const reply = await log_in('app-example://auth', password);
  expect(reply.headers.get('location')).toMatch(/^app-example:\/\/auth\?code=[\w-]+&state=s$/);
  expect((await log_in('app-example://auth', 'guess')).headers.get('location')).toBeNull();
  expect((await log_in('https://elsewhere.example', password)).status).toBe(400);
});
