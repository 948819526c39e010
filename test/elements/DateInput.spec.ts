/*
 * Picks dates and a time on the example page through the input in the dialog, and reads the result
 * from the text of the fields.
 */
import { expect, test } from '../fixtures.ts';

// Auckland is ahead of UTC, so local midnight there is still the day before in UTC. A mix of the
// two would show as a wrong day.
test.use({ timezoneId: 'Pacific/Auckland' });

test('a date is picked in a dialog, within its limits', async ({ page }) => {
  await page.goto('/elements/DateInput');
  const confirm = page.getByRole('button', { name: 'Confirm' });
  const picker = page.getByRole('dialog').locator('input');

  await page.getByText('Select date').click();
  await picker.fill('2024-02-29');
  await page.getByRole('button', { name: 'Cancel' }).click();
  await page.getByText('Select date').click();
  await picker.fill('2024-02-29');
  await confirm.click();
  await expect(page.getByRole('button', { name: 'Select date, 2/29/2024' })).toBeVisible();

  await page.getByText('Friday, January 16, 2026').click();
  await expect(picker).toHaveValue('2026-01-16');
  // This day lies past the limit, and the field then shows January 21 instead.
  await picker.fill('2026-03-01');
  await confirm.click();
  await expect(page.getByText('Wednesday, January 21, 2026')).toBeVisible();

  await page.getByText('Select time').click();
  await picker.fill('17:05');
  await confirm.click();
  await expect(page.getByText('17:05')).toBeVisible();

  await page.getByText('Not for you').click({ force: true });
  await expect(page.getByRole('dialog')).toHaveCount(0);
});
