import { readFile } from 'node:fs/promises';
import { expect, test } from '@playwright/test';
import { open_on_phone } from './phone.ts';

test('the bundle for phones opens on the first view, and nothing is reported', async () => {
  const phone = open_on_phone(await readFile('dist/android.js', 'utf8'));
  try {
    await expect.poll(() => phone.view()).toBe('Home');
    expect(phone.reports).toEqual([]);
  } finally {
    phone.switch_off();
  }
});
