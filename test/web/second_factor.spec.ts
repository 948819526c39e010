/*
 * Walks through two-factor login on the example's web page with the example reader. One browser
 * signs in, scans the picture with the secret and switches the second factor on with a code; a
 * second browser then signs in with the same password and has to give a code as well.
 */
import { example_reader } from '../../example/server/first_things.ts';
import { scan } from '../authenticator.ts';
import { expect, test } from '../fixtures.ts';
import { web_address } from '../views.ts';

const { email, password } = example_reader;

test('a reader switches on a second factor on the web page, where another browser is asked for it', async ({
  browser,
  server,
}) => {
  // A new context shares no cookies with the earlier one, so each call acts as a different browser
  // that isn't signed in.
  const open = async () => {
    const page = await (await browser.newContext()).newPage();
    await page.goto(web_address(server, 'example'));
    await page.getByRole('button', { name: 'You', exact: true }).click();
    await page.getByPlaceholder('you@example.com').fill(email);
    await page.getByPlaceholder('Your password').first().fill(password);
    await page.getByRole('button', { name: 'Sign in', exact: true }).click();
    return page;
  };
  const page = await open();
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await expect(button('Set up two-factor login')).toBeVisible();
  await page.getByPlaceholder('Your password').last().fill(password);
  await button('Set up two-factor login').click();
  const authenticator = await scan(page.locator('img[src^="data:image/svg+xml;base64"]'));
  await page.getByPlaceholder('123 456').last().fill(authenticator.generate());
  await button('Switch it on').click();
  await expect(page.getByText('Two-factor login is on.')).toBeVisible();

  const other = await open();
  await expect(other.getByText('Your authenticator shows a code')).toBeVisible();
  // The current code may be the one just used for switching on. Thirty seconds ahead lies the next
  // step of a time-based code, which gives a fresh one without waiting.
  const next = authenticator.generate({ timestamp: Date.now() + 30_000 });
  await other.getByPlaceholder('123 456').first().fill(next);
  await other.getByRole('button', { name: 'Go on' }).click();
  await expect(other.getByText('Two-factor login is on.')).toBeVisible();
});
