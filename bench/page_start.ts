/** From the address of a web page to its first words, on a slow line: `npm run bench:start`. */
import { type BrowserContext, chromium as browsers } from '@playwright/test';
import { startServer } from '../example/server/server.ts';
import { chromium } from '../test/chromium.ts';
import { follow_work, median } from './work.ts';

const RUNS = 9;
/**
 * Latency is in milliseconds and throughput in bytes per second: 500,000 is 4 Mbit/s down.
 */
const LINE = { offline: false, latency: 60, downloadThroughput: 500_000, uploadThroughput: 1e6 };

const server = await startServer();
const address = server.url.replace('127.0.0.1', 'reading-list.apps.localhost');
const browser = await browsers.launch({ executablePath: chromium() });

async function visit(context: BrowserContext): Promise<Record<string, number>> {
  const page = await context.newPage();
  const session = await follow_work(page);
  await session.send('Network.enable');
  // Set before the page is opened, so its first request is slowed as well.
  await session.send('Network.emulateNetworkConditions', LINE);
  let bytes = 0;
  // Counts bytes as received, before unpacking. A request still under way when the words appear is
  // not included.
  session.on('Network.loadingFinished', ({ encodedDataLength }) => {
    bytes += encodedDataLength;
  });
  // Returns once the response has begun, so the wait for words starts before the page has loaded.
  await page.goto(address, { waitUntil: 'commit' });
  const has_words = () => (document.body?.textContent ?? '').trim().length > 20;
  await page.waitForFunction(has_words, undefined, { polling: 'raf' });
  const { metrics } = await session.send('Performance.getMetrics');
  // The metric is in seconds, hence the factor of 1000 below. If it is missing, NaN shows that
  // instead of a believable zero.
  const work = metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN;
  const words = await page.evaluate(() => performance.now());
  await page.close();
  return { 'first words, ms': words, 'main thread, ms': work * 1000, kB: bytes / 1000 };
}

const visits: Record<string, Record<string, number>[]> = { 'first visit': [], second: [] };
for (let run = 0; run < RUNS; run++) {
  const context = await browser.newContext();
  // Order matters: the first visit fills the new context's cache, and the second finds it filled.
  for (const found of Object.values(visits)) found.push(await visit(context));
  await context.close();
}
const median_of = (found: Record<string, number>[], figure: string) =>
  Math.round(median(found.map((each) => each[figure] ?? Number.NaN)));
console.table(
  Object.fromEntries(
    Object.entries(visits).map(([name, found]) => [
      name,
      Object.fromEntries(
        Object.keys(found[0] ?? {}).map((figure) => [figure, median_of(found, figure)]),
      ),
    ]),
  ),
);
await browser.close();
await server.close();
