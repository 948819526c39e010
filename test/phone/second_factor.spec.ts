/*
 * Drives the example app's two-factor login in a browser, from switching it on to signing in
 * without being asked again. The secret is scanned from a picture on the page, and the generator
 * made from it supplies the codes for the set-up. The one-time codes fetched afterwards are kept,
 * since the next sign-in stops halfway and is finished with the first of them. A further sign-in
 * then gets by without a code.
 */
import { example_reader } from '../../example/server/first_things.ts';
import { scan } from '../authenticator.ts';
import { expect, see_view, test } from '../fixtures.ts';

const { email, password } = example_reader;
const HALF_A_MINUTE = 30_000;

test('a reader switches on a second factor, and is asked for it when he signs in again', async ({
  page,
}) => {
  const button = (name: string) => page.getByRole('button', { name, exact: true }).last();
  const sign_in = async () => {
    await button('Sign in').click();
    await see_view(page, 'Sign in');
    await page.getByPlaceholder('you@example.com').fill(email);
    await page.getByPlaceholder('Your password').fill(password);
    await button('Sign in').click();
  };
  await page.goto('/');
  await page.getByRole('tab', { name: 'You' }).click();
  await sign_in();
  await see_view(page, 'You');
  await button('Two-factor login').click();
  await see_view(page, 'Two-factor login');
  await page.getByPlaceholder('Your password').last().fill(password);
  await button('Set up two-factor login').click();
  const authenticator = await scan(page.locator('img[src^="data:image/svg+xml;base64"]'));
  expect([authenticator.issuer, authenticator.label]).toEqual(['Reading list', email]);
  const code = page.getByPlaceholder('123 456');
  await code.fill(authenticator.generate());
  await button('Switch it on').click();
  await expect(page.getByText('Two-factor login is on.')).toBeVisible();
  // Thirty seconds on, a time-based code of the usual period is the following one, so this step
  // does not repeat the code spent on switching on.
  await code.fill(authenticator.generate({ timestamp: Date.now() + HALF_A_MINUTE }));
  await button('Get one-time codes').click();
  const shown = page.getByText(/^Keep these well/);
  await expect(shown).toBeVisible();
  // Without a match the result is null; the empty list lets the length check report that.
  const codes = (await shown.innerText()).match(/\w{5}-\w{5}/g) ?? [];
  expect(codes).toHaveLength(10);

  await button('Back').click();
  await see_view(page, 'You');
  await button('Sign out').click();
  await sign_in();
  await expect(code).toBeVisible();
  // Whoever looks for his authenticator may lose the view.
  await button('Close').click();
  await see_view(page, 'You');
  // Closing at the code leaves him half signed in: this button stays hidden until a code has been
  // given.
  await expect(button('Two-factor login')).toBeHidden();
  await button('Enter your code').click();
  await see_view(page, 'Sign in');
  await code.fill(codes[0] ?? '');
  await button('Go on').click();
  await see_view(page, 'You');
  await expect(button('Two-factor login')).toBeVisible();

  await button('Sign out').click();
  await sign_in();
  await see_view(page, 'You');
  await expect(button('Two-factor login')).toBeVisible();
});
