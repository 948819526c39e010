/*
 * Types into the fields of the example pages and checks what they show during and after writing,
 * how their border tells a mistake, and where a tap gives them the focus. Placeholders serve to
 * find the fields.
 */
import type { Page } from '@playwright/test';
import { expect, test } from '../fixtures.ts';

const field = (page: Page, placeholder: string) => page.getByPlaceholder(placeholder);
/**
 * Gives the border width of the box around the field as text, not a yes or no: `1px` is the usual
 * one, `2px` that of a mistake.
 */
const is_red = (page: Page, placeholder: string) =>
  field(page, placeholder)
    .locator('xpath=..')
    .evaluate((box) => getComputedStyle(box).borderWidth);

test('whatever reads an input follows each keystroke', async ({ page }) => {
  await page.goto('/elements/Input');
  const name = field(page, 'Name');
  await name.pressSequentially('Em');
  await expect(page.getByText('Hello Em!')).toBeVisible();
  await name.pressSequentially('ma Woodhouse');
  // The field stops at 12 characters: `Emma Woodhouse` has 14, so the last two are dropped.
  await expect(name).toHaveValue('Emma Woodhou');
  await expect(page.getByText('Hello Emma Woodhou!')).toBeVisible();
});

test('a field shows what is typed, and then the value that it makes', async ({ page }) => {
  await page.goto('/elements/Input');
  const cases = [
    ['Whole number', '12.7', '12'],
    ['Whole number', 'a lot', ''],
    ['Percentage', '50', '50'],
    ['Percentage', '0.6', '0.6'],
    ['MM/DD/YYYY', '3/15/2024', '03/15/2024'],
  ] as const;
  for (const [placeholder, typed, shown] of cases) {
    const input = field(page, placeholder);
    await input.fill(typed);
    // The raw text must stay while the field has the focus. Only `blur` turns `12.7` into `12`,
    // and `a lot` into nothing.
    await expect(input).toHaveValue(typed);
    await input.blur();
    await expect(input).toHaveValue(shown);
  }
  await expect(field(page, 'Closed')).not.toBeEditable();
  await expect(field(page, 'Password')).toHaveAttribute('type', 'password');
});

test('a mistake shows once it is made, and goes when it is corrected', async ({ page }) => {
  await page.goto('/elements/Input');
  const email = field(page, 'E-mail');
  await expect(email).toBeVisible();
  expect(await is_red(page, 'E-mail')).toBe('1px');
  await email.fill('ann');
  await expect.poll(() => is_red(page, 'E-mail')).toBe('2px');
  await email.fill('ann@shop.example');
  await expect.poll(() => is_red(page, 'E-mail')).toBe('1px');
});

test('a tap anywhere on a field for more begins to write', async ({ page }) => {
  await page.goto('/elements/MultiLineInput');
  const notes = field(page, 'Notes');
  // The click goes to the box around the field, far below its upper edge, and must still focus the
  // field.
  await notes.locator('xpath=..').click({ position: { x: 200, y: 110 } });
  await expect(notes).toBeFocused();
});
