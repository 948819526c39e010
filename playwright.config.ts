import { defineConfig } from '@playwright/test';
import { chromium } from './test/chromium.ts';

export default defineConfig({
  testDir: 'test',
  testMatch: '**/*.spec.ts',
  fullyParallel: true,
  // Only a busy machine ever needs them.
  timeout: 120_000,
  expect: { timeout: 30_000 },
  // A machine that stalls refuses no change; what passes at the second try only is listed as flaky.
  retries: 2,
  forbidOnly: !!process.env.CI,
  reporter: 'list',
  use: {
    launchOptions: { executablePath: chromium() },
    viewport: { width: 390, height: 844 },
    trace: 'retain-on-failure',
  },
});
