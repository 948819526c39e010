/*
 * Runs a server behind a proxy under a public address and walks through a forgotten password from
 * end to end. The phone's view asks for the mail, its link sets a new password, and the web page
 * then signs in with that password. Both pages share one browser context, and with it their
 * cookies.
 */
import { example_reader } from '../../example/server/first_things.ts';
import { startServer } from '../../example/server/server.ts';
import { chromium } from '../chromium.ts';
import { expect, see_view, test } from '../fixtures.ts';
import { start_proxy } from '../proxy.ts';

// The host name is mapped to this machine, so no real name lookup is needed, and the certificate
// is not checked against the name.
test.use({
  ignoreHTTPSErrors: true,
  launchOptions: {
    executablePath: chromium(),
    args: ['--host-resolver-rules=MAP shop.example 127.0.0.1'],
  },
});

test('behind a proxy the web pages are at its address, beside the phone’s, and mails lead there', async ({
  context,
}) => {
  // The order matters: the proxy's port is part of the address that the server is started with,
  // and the proxy can be led to the server only once that has a URL.
  const proxy = await start_proxy();
  const address = `https://shop.example:${proxy.port}`;
  const server = await startServer({ address });
  proxy.lead_to(server.url);
  const { email } = example_reader;

  const phone = await context.newPage();
  await phone.goto(`${address}/phone`);
  await phone.getByRole('tab', { name: 'You' }).click();
  await phone.getByRole('button', { name: 'Sign in' }).click();
  await see_view(phone, 'Sign in');
  await phone.getByPlaceholder('you@example.com').fill(email);
  await phone.getByText('Forgot password').click();
  await expect.poll(() => server.mails).toHaveLength(1);
  // Takes the first run of characters without a space that starts with http. Without a match the
  // link is empty, and the next expectation fails.
  const [link = ''] = /http\S+/.exec(server.mails[0]?.body ?? '') ?? [];
  expect(link).toContain(`${address}/reset_pw?`);
  await phone.goto(link);
  await see_view(phone, 'New password');
  await phone.getByPlaceholder('Your new password').fill('a better book');
  await phone.getByRole('button', { name: 'Save' }).click();
  await see_view(phone, 'My list');
  // Without this the web page would share the session that the new password has just opened, and
  // would have no sign-in to show.
  await context.clearCookies();

  const page = await context.newPage();
  await page.goto(address);
  await page.getByRole('button', { name: 'You', exact: true }).click();
  await page.getByPlaceholder('you@example.com').fill(email);
  await page.getByPlaceholder('Your password').first().fill('a better book');
  await page.getByRole('button', { name: 'Sign in', exact: true }).click();
  await expect(page.getByRole('button', { name: 'Sign out' })).toBeVisible();
  proxy.close();
  await server.close();
});
