/** How benchmarks in a browser measure. */
import type { CDPSession, Page } from '@playwright/test';
import { runnerImport } from 'vite';
import type { RunningServer } from '../example/server/server.ts';
import config from '../vitest.config.ts';

/** A module of the project, which Node alone can't resolve. */
export const load = async <T>(file: string): Promise<T> =>
  (await runnerImport<T>(file, { resolve: config.resolve, logLevel: 'error' })).module;

/** Opens a bundle of `dist` in place of the runtime: the same, as somebody would write it by hand. */
export async function open_by_hand(page: Page, { url }: RunningServer, bundle: string) {
  await page.route('**/index-*.js', (route) => route.fulfill({ path: `dist/${bundle}` }));
  await page.goto(url);
}

/** A session that `work_of` can ask. */
export async function follow_work(page: Page): Promise<CDPSession> {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  return session;
}

/**
 * Milliseconds that the main thread worked while this ran, or its scripts alone: other work on the machine
 * hardly matters.
 */
export async function work_of(
  session: CDPSession,
  step: () => Promise<unknown>,
  metric: 'TaskDuration' | 'ScriptDuration' = 'TaskDuration',
): Promise<number> {
  const total = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return (metrics.find(({ name }) => name === metric)?.value ?? Number.NaN) * 1000;
  };
  const before = await total();
  await step();
  return (await total()) - before;
}

/** What each of them gives, so many times: in turn, so that a busy machine treats them alike. */
export async function in_turn<T>(runs: number, measures: (() => Promise<T>)[]): Promise<T[][]> {
  const results = measures.map((): T[] => []);
  for (let run = 0; run < runs; run++) {
    for (const [at, measure] of measures.entries()) results[at]?.push(await measure());
  }
  return results;
}

export const median = (numbers: number[]): number =>
  numbers.toSorted((a, b) => a - b)[numbers.length >> 1] ?? Number.NaN;
