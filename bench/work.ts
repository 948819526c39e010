/** How benchmarks in a browser measure. */
import type { CDPSession, Page } from '@playwright/test';
import { runnerImport } from 'vite';
import config from '../vitest.config.ts';

/** A module of the project, which Node alone can't resolve. */
export const load = async <T>(file: string): Promise<T> =>
  (await runnerImport<T>(file, { resolve: config.resolve, logLevel: 'error' })).module;

/** A session that `work_of` can ask. */
export async function follow_work(page: Page): Promise<CDPSession> {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  return session;
}

/** Milliseconds that the main thread worked while this ran: other work on the machine hardly matters. */
export async function work_of(session: CDPSession, step: () => Promise<unknown>): Promise<number> {
  const total = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN) * 1000;
  };
  const before = await total();
  await step();
  return (await total()) - before;
}

export const median = (numbers: number[]): number =>
  numbers.toSorted((a, b) => a - b)[numbers.length >> 1] ?? Number.NaN;
