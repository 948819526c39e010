/** From a tap to the changed text, on a small view beside a large one: `npm run bench:taps`. */
import { chromium as browsers } from '@playwright/test';
import { startServer } from '../example/server/server.ts';
import { chromium } from '../test/chromium.ts';
import { follow_work, load, median, work_of } from './work.ts';

const { element, open_app, view } =
  await load<typeof import('../test/views.ts')>('./test/views.ts');
const { value } = await load<typeof import('../example/app/stored_forms.ts')>(
  './example/app/stored_forms.ts',
);

const TAPS = 40;
const SIZES = [10, 1000];

const count = (...operators: { name: string; args?: unknown }[]) =>
  value('GetElement', { element_id: 'view' }, { name: 'custom.count_' }, ...operators);
const one_more = {
  id: 'set',
  type: 'SetCustomState',
  properties: {
    element_id: 'view',
    custom_state: 'custom.count_',
    value: count({ name: 'plus', args: 1 }),
  },
};

/** A button that counts, a text that shows the count, and other texts. */
function counter(size: number) {
  const line = (type: string, order: number, text: unknown) =>
    element(type, `line${order}`, { text, order, fit_height: true });
  const others = Array.from({ length: size - 2 }, (_, at) => line('Text', at + 3, `Line ${at}`));
  const press = { id: 'press', type: 'ButtonClicked', properties: { element_id: 'line1' } };
  return view(
    'view',
    {},
    {
      custom_states: { count_: { display: 'count', value: 'number', default_val: 0 } },
      elements: [line('Button', 1, 'Count'), line('Text', 2, count()), ...others],
      workflows: [{ ...press, actions: { 0: one_more } }],
    },
  );
}

const server = await startServer();
const browser = await browsers.launch({ executablePath: chromium() });
const table: Record<string, string> = {};
for (const size of SIZES) {
  const page = await browser.newPage({
    baseURL: server.url,
    viewport: { width: 390, height: 800 },
  });
  await open_app(page, server, { views: [counter(size)] });
  const button = page.getByText('Count', { exact: true });
  await button.waitFor();
  const { x = 0, y = 0 } = (await button.boundingBox()) ?? {};
  const session = await follow_work(page);
  const times: number[] = [];
  for (let tap = 1; tap <= TAPS; tap++) {
    const change = async () => {
      await page.mouse.click(x + 1, y + 1);
      await page.getByText(String(tap), { exact: true }).waitFor();
    };
    times.push(await work_of(session, change, 'ScriptDuration'));
  }
  await page.close();
  table[`${size} elements`] = `${median(times).toFixed(2)} ms`;
}
console.table(table);
await browser.close();
await server.close();
