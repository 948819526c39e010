/*
 * Checks how a browser treats this app beside another app on the same platform, in frames and with
 * cookies. The first two tests share a helper that opens the other app's address and puts this app
 * in a frame there: once with the example's own settings, once with frames allowed. The HTTPS test
 * plants session cookies in the browser and asks the server who is signed in.
 */
import type { Page } from '@playwright/test';
import { definition } from '../../example/app/definition.ts';
import { example_reader } from '../../example/server/first_things.ts';
import type { RunningServer } from '../../example/server/server.ts';
import { expect, test } from '../fixtures.ts';
import { web_address } from '../views.ts';

/** Another app of the platform, whose page holds this one in a frame. */
async function open_other_app(page: Page, server: RunningServer) {
  await page.goto(`${web_address(server, 'other')}/none`);
  // The content is put into a document already opened at the other app's address, so the frame has
  // a foreign parent. Waiting only for the commit leaves the frame's own loading to the caller's
  // expectations.
  const other = `<h1>Other</h1><iframe src="${web_address(server)}"></iframe>`;
  await page.setContent(other, { waitUntil: 'commit' });
  return page.frameLocator('iframe').getByText('The Moonstone');
}

test('another app can not show a page in a frame', async ({ page, server }) => {
  // Listening starts before the page opens, since a console message that came earlier would not be
  // heard. Awaiting it also gives the count of 0 below its meaning: before the frame has answered,
  // the count would be 0 anyway.
  const refused = page.waitForEvent('console', (message) => /frame-ancestors/.test(message.text()));
  const shown = await open_other_app(page, server);
  await refused;
  await expect(shown).toHaveCount(0);
});

test('where its author allows frames, a page is shown in them, also by a browser that keeps nothing', async ({
  page,
  server,
}) => {
  const { client_safe } = definition.settings as { client_safe: object };
  const settings = { client_safe: { ...client_safe, allow_iframe: true } };
  server.serve({ ...definition, settings });
  // Init scripts run in frames too, before the scripts of the document, so the framed app meets
  // throwing stores from its first line.
  await page.addInitScript(() => {
    const refuse = () => {
      throw new DOMException('Access is denied for this document', 'SecurityError');
    };
    for (const store of ['localStorage', 'sessionStorage']) {
      Object.defineProperty(window, store, { get: refuse });
    }
  });
  await expect(await open_other_app(page, server)).toBeVisible();
});

test.describe('by HTTPS', () => {
  test.use({ https: true });

  test('a cookie of another app signs nobody in', async ({ page, context, server }) => {
    // A picture from the app gives the page the app's origin, so the relative fetch below reaches
    // its server.
    await page.goto(`${web_address(server)}/pictures/reader.svg`);
    const who = () =>
      page.evaluate(async () => {
        const reply = await fetch('/user/hi', { method: 'POST', body: '{}' });
        return (await reply.json()).kestro_session_uid;
      });
    const [name = '', value = ''] = server.session('thief').split('=');
    const theirs = { value, domain: '.apps.localhost', path: '/', secure: true };
    // Browsers refuse a cookie with a domain if its name starts with __Host-, so a neighbour can
    // set no more than the bare name for the shared parent domain.
    await context.addCookies([{ ...theirs, name: name.replace('__Host-', '') }]);
    expect(await who()).toBeUndefined();
    const [, own = ''] = server.session(example_reader.id).split('=');
    await context.addCookies([{ name, value: own, url: web_address(server) }]);
    expect(await who()).toBe(example_reader.id);
    const sent = (await context.cookies(web_address(server))).map((cookie) => cookie.name);
    // Both cookies go to the server, so the reader was recognised although the other cookie was
    // still there.
    expect(sent.sort()).toEqual([name, name.replace('__Host-', '')]);
  });
});
