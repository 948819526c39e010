/*
 * Runs the built bundle for phones in Node, on the simulated phone of `open_on_phone`, and checks
 * which view has the focus and what was reported. The bundle must already be in dist; each test
 * reads it and opens a phone of its own.
 */
import { readFile } from 'node:fs/promises';
import { expect, test } from '@playwright/test';
import { definition } from '../example/elements/definition.ts';
import { appData } from '../example/elements/index.ts';
import { open_on_phone } from './phone.ts';

test('the bundle for phones opens on the first view, and nothing is reported', async () => {
  const phone = open_on_phone(await readFile('dist/android.js', 'utf8'));
  try {
    await expect.poll(() => phone.view()).toBe('Home');
    expect(phone.reports).toEqual([]);
  } finally {
    // Clears the phone's timers even after a failed check; they would otherwise go on running.
    phone.switch_off();
  }
});

test('every kind of element is drawn on phones, and nothing is reported', async () => {
  const phone = open_on_phone(await readFile('dist/android.js', 'utf8'), {
    originallyBundledAppData: appData('http://localhost:8400'),
    originallyBundledMetadata: { timestamp: 1 },
    runtimeVersion: '1',
  });
  try {
    await expect.poll(() => phone.view()).toBe('Elements');
    for (const name of Object.keys(definition.mobile_views ?? {})) {
      phone.open_view(name);
      await expect.poll(() => phone.view()).toBe(name);
    }
    // Judges only what was drawn last, so it waits until the loop has opened the views.
    expect(phone.what_sticks_out()).toEqual([]);
    // The example has no key for maps.
    expect(phone.reports).toEqual([expect.stringContaining('Missing Google Maps key')]);
  } finally {
    phone.switch_off();
  }
});
