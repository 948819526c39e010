import { availableParallelism } from 'node:os';
import { defineConfig } from '@playwright/test';
import { chromium } from './test/chromium.ts';

export default defineConfig({
  testDir: 'test',
  testMatch: '**/*.spec.ts',
  fullyParallel: true,
  // A test mostly waits.
  workers: availableParallelism(),
  // Only what hangs ever needs them.
  timeout: 240_000,
  expect: { timeout: 60_000 },
  // A machine that stalls refuses no change; what passes at the second try only is listed as flaky.
  retries: 2,
  forbidOnly: !!process.env.CI,
  reporter: 'list',
  use: {
    launchOptions: { executablePath: chromium() },
    viewport: { width: 390, height: 844 },
    // To record each test takes a seventh of its time.
    trace: 'on-first-retry',
  },
});
