/*
 * Checks how requests fare between page and server: a post that fails on the way is repeated, a
 * refusal reaches the caller as an error, and unknown addresses get a 404. The first two tests
 * post from within the page, so they wait until Lib offers its location; the last one asks the
 * server directly.
 */
import { expect, test } from '../fixtures.ts';

test('what goes wrong on the way is tried again, under one name', async ({ page, server }) => {
  await page.goto('/');
  await page.waitForFunction('globalThis.Lib?.()?.location');
  for (const trouble of [{ cut: true }, { status: 502 }, { status: 429 }]) {
    server.misbehave({ path: '/user/apm', ...trouble });
  }
  const attempts: Array<string | undefined> = [];
  page.on('request', (sent) => {
    if (sent.url().endsWith('/user/apm')) attempts.push(sent.headers()['x-kestro-fiber-id']);
  });
  const result = await page.evaluate(`(async () => {
    const { location } = Lib();
    const report = { completedTransactions: [] };
    const options = { fiber_id: 'mine', timeout: 10 };
    const reply = await location.post('server://user/apm', report, null, options);
    return [reply, location.is_online()];
  })()`);
  expect(result).toEqual([{}, true]);
  // Three troubles and the attempt that gets through make four requests, all under the fiber_id
  // from the options.
  expect(attempts).toEqual(['mine', 'mine', 'mine', 'mine']);
});

test('a refusal comes as the error that the server threw', async ({ page, server }) => {
  await page.goto('/');
  await page.waitForFunction('globalThis.Lib?.()?.location');
  const body = { error_class: 'Redirect', message: '', args: { status: 302, url: '/elsewhere' } };
  server.misbehave({ path: '/user/apm', status: 400, body });
  const failed = page.evaluate(`Lib().location.post('server://user/apm', {}).then(null, (error) => {
    throw new Error(error.url);
  })`);
  await expect(failed).rejects.toThrow('/elsewhere');
});

test('an unknown address is answered with a clear 404 in JSON', async ({ request, server }) => {
  const reply = await request.post('/no/such/thing');
  expect(reply.status()).toBe(404);
  expect(await reply.json()).toEqual({ message: 'Nothing answers POST /no/such/thing' });
  // A lone percent sign can't be decoded, and two slashes can be read as the start of a host name.
  for (const path of ['/%', '//']) {
    expect((await request.get(server.url + path)).status()).toBe(404);
  }
});
