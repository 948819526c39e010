/**
 * What typing costs in a form of one input, in one of a hundred, and in a bare text field:
 * `npm run bench:typing`. Counts the time that scripts run, so that other work on the machine hardly
 * matters.
 */
import { chromium as browsers, type Page } from '@playwright/test';
import { runnerImport } from 'vite';
import { translation_data } from '../example/app/texts.ts';
import { startServer } from '../example/server/server.ts';
import { chromium } from '../test/chromium.ts';
import config from '../vitest.config.ts';

const CHARACTERS = 200;
const RUNS = 5;

const load = async <T>(file: string) =>
  (await runnerImport<T>(file, { resolve: config.resolve, logLevel: 'error' })).module;
const { ship } = await load<typeof import('../example/app/ship.ts')>('./example/app/ship.ts');

function form(size: number) {
  const input = (order: number) => ({
    id: `input${order}`,
    type: 'Input',
    properties: { placeholder: String(order), order, single_height: true, min_height_css: '40px' },
  });
  const view = {
    id: 'view',
    name: 'view',
    type: 'Page',
    is_mobile_view: true,
    properties: { container_layout: 'column', element_version: 5, responsive_version: 1 },
    elements: Object.fromEntries(
      Array.from({ length: size }, (_, at) => [`input${at}`, input(at)]),
    ),
  };
  return ship({
    _id: 'form',
    app_version: 'live',
    last_change: 1,
    settings: {
      client_safe: { kestro_version: 30, app_language: 'en_us', initial_mobile_view: 'view' },
    },
    mobile_views: { view },
  });
}

const server = await startServer();
const browser = await browsers.launch({ executablePath: chromium() });

type Prepare = (page: Page) => Promise<unknown>;

const by_runtime =
  (size: number): Prepare =>
  (page) =>
    page.addInitScript(
      (given) => {
        globalThis.example_start_properties = given;
      },
      {
        originallyBundledAppData: { ...form(size), base_url: server.url, translation_data },
      } as never,
    );
const by_hand: Prepare = (page) =>
  page.route('**/index-*.js', (route) => route.fulfill({ path: 'dist/typing_by_hand.js' }));

/** Milliseconds for all characters, once the code is warm. */
async function time_of_typing(prepare: Prepare): Promise<number> {
  const page = await browser.newPage({ viewport: { width: 390, height: 800 } });
  await prepare(page);
  await page.goto(server.url);
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const time = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return (metrics.find(({ name }) => name === 'ScriptDuration')?.value ?? 0) * 1000;
  };
  const field = page.getByPlaceholder('0', { exact: true });
  const type = () => field.pressSequentially('a'.repeat(CHARACTERS), { delay: 5 });
  await type();
  await page.waitForTimeout(1000);
  const before = await time();
  await type();
  await page.waitForTimeout(200);
  const spent = (await time()) - before;
  await page.close();
  return spent;
}

const subjects: Array<[name: string, prepare: Prepare]> = [
  ['bare text field', by_hand],
  ['form of 1 input', by_runtime(1)],
  ['form of 100 inputs', by_runtime(100)],
];
const times = subjects.map((): number[] => []);
// In turn, so that a busy machine treats them alike.
for (let run = 0; run < RUNS; run++) {
  for (const [at, [, prepare]] of subjects.entries())
    times[at]?.push(await time_of_typing(prepare));
}
const median = (numbers: number[] = []) => numbers.toSorted((a, b) => a - b)[RUNS >> 1] ?? 0;
console.table(
  Object.fromEntries(
    subjects.map(([name], at) => [
      name,
      { [`ms for ${CHARACTERS} characters`]: median(times[at]).toFixed(1) },
    ]),
  ),
);
await browser.close();
await server.close();
