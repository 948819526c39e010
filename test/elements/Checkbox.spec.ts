/*
 * Taps the checkboxes of the example page and compares their checked state and the markup of their
 * icon before and after.
 */
import { expect, test } from '../fixtures.ts';

test('a tap turns a checkbox, with its icon, unless it is disabled', async ({ page }) => {
  await page.goto('/elements/Checkbox');
  const box = page.getByRole('checkbox', { name: 'Send me the news' });
  const icon = () => box.locator('svg').innerHTML();
  await expect(box).not.toBeChecked();
  await expect(box.locator('svg path')).toBeVisible();
  const unchecked = await icon();
  await box.click();
  await expect(box).toBeChecked();
  await expect.poll(icon).not.toBe(unchecked);
  await box.click();
  await expect(box).not.toBeChecked();

  const closed = page.getByRole('checkbox', { name: 'Not for you' });
  // Without `force` the click would wait for the disabled box to become enabled, and the test
  // would time out.
  await closed.click({ force: true });
  await expect(page.getByRole('checkbox', { name: 'Checked from the start' })).toBeChecked();
  await expect(closed).not.toBeChecked();
});
