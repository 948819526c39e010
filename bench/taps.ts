/**
 * From a tap to the changed text, on a small view beside a large one: `npm run bench:taps`. Counts
 * the time that scripts run, so that other work on the machine hardly matters.
 */
import { chromium as browsers } from '@playwright/test';
import { runnerImport } from 'vite';
import { translation_data } from '../example/app/texts.ts';
import { startServer } from '../example/server/server.ts';
import { chromium } from '../test/chromium.ts';
import config from '../vitest.config.ts';

const TAPS = 40;
const SIZES = [10, 1000];

const load = async <T>(file: string) =>
  (await runnerImport<T>(file, { resolve: config.resolve, logLevel: 'error' })).module;
const { ship } = await load<typeof import('../example/app/ship.ts')>('./example/app/ship.ts');
const { by_id, value } = await load<typeof import('../example/app/stored_forms.ts')>(
  './example/app/stored_forms.ts',
);

/** A button that counts, a text that shows the count, and other texts. */
function counter(size: number) {
  const count = value('GetElement', { element_id: 'view' }, { name: 'custom.count_' });
  const one_more = value(
    'GetElement',
    { element_id: 'view' },
    { name: 'custom.count_' },
    { name: 'plus', args: 1 },
  );
  const text = (id: string, order: number, shown: unknown) => ({
    id,
    type: 'Text',
    properties: {
      text: { type: 'TextExpression', entries: { 0: shown } },
      order,
      fit_height: true,
    },
  });
  const view = {
    id: 'view',
    name: 'view',
    type: 'Page',
    is_mobile_view: true,
    properties: { container_layout: 'column', element_version: 5, responsive_version: 1 },
    custom_states: { count_: { display: 'count', value: 'number', default_val: 0 } },
    elements: by_id(
      { id: 'button', type: 'Button', properties: { text: 'Count', order: 1, fit_height: true } },
      text('count', 2, count),
      ...Array.from({ length: size - 2 }, (_, at) => text(`text${at}`, at + 3, `Line ${at}`)),
    ),
    workflows: by_id({
      id: 'press',
      type: 'ButtonClicked',
      properties: { element_id: 'button' },
      actions: {
        0: {
          id: 'set',
          type: 'SetCustomState',
          properties: { element_id: 'view', custom_state: 'custom.count_', value: one_more },
        },
      },
    }),
  };
  return ship({
    _id: 'counter',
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

async function time_of_tap(size: number): Promise<number> {
  const page = await browser.newPage({ viewport: { width: 390, height: 800 } });
  await page.addInitScript(
    (given) => {
      globalThis.example_start_properties = given;
    },
    {
      originallyBundledAppData: { ...counter(size), base_url: server.url, translation_data },
    } as never,
  );
  await page.goto(server.url);
  const button = page.getByText('Count', { exact: true });
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable');
  const time = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return (metrics.find(({ name }) => name === 'ScriptDuration')?.value ?? 0) * 1000;
  };
  const times: number[] = [];
  await button.waitFor();
  const { x, y, width, height } = (await button.boundingBox()) ?? {
    x: 0,
    y: 0,
    width: 0,
    height: 0,
  };
  for (let tap = 1; tap <= TAPS; tap++) {
    const before = await time();
    await page.mouse.click(x + width / 2, y + height / 2);
    await page.getByText(String(tap), { exact: true }).waitFor();
    times.push((await time()) - before);
  }
  await page.close();
  return times.toSorted((a, b) => a - b)[TAPS >> 1] as number;
}

const results = [];
for (const size of SIZES) results.push([`${size} elements`, await time_of_tap(size)]);
console.table(
  Object.fromEntries(results.map(([name, time]) => [name, `${(time as number).toFixed(2)} ms`])),
);
await browser.close();
await server.close();
