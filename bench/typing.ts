/**
 * What typing costs in a form of one input, in one of a hundred, and in a bare text field:
 * `npm run bench:typing`.
 */
import { chromium as browsers, type Page } from '@playwright/test';
import { startServer } from '../example/server/server.ts';
import { chromium } from '../test/chromium.ts';
import { follow_work, in_turn, load, median, open_by_hand, work_of } from './work.ts';

const { element, open_app, view } =
  await load<typeof import('../test/views.ts')>('./test/views.ts');

const CHARACTERS = 200;
const RUNS = 5;

const server = await startServer();
const browser = await browsers.launch({ executablePath: chromium() });

/**
 * Fixes the size now and opens the form once a page is given, so that it fits beside the bare
 * field in the table of subjects.
 */
const form = (size: number) => (page: Page) => {
  const height = { single_height: true, min_height_css: '40px' };
  const elements = Array.from({ length: size }, (_, order) =>
    element('Input', `input${order}`, { placeholder: String(order), order, ...height }),
  );
  return open_app(page, server, { views: [view('view', {}, { elements })] });
};
const subjects = {
  'bare text field': (page: Page) => open_by_hand(page, server, 'typing_by_hand.js'),
  'form of 1 input': form(1),
  'form of 100 inputs': form(100),
};

/** Milliseconds for all characters, once the code is warm. */
async function time_of_typing(open: (page: Page) => Promise<void>): Promise<number> {
  const page = await browser.newPage({
    baseURL: server.url,
    viewport: { width: 390, height: 800 },
  });
  await open(page);
  const session = await follow_work(page);
  // Exact, since in the form of 100 inputs the placeholders 10, 20 and so on hold a 0 too.
  const field = page.getByPlaceholder('0', { exact: true });
  const type = () => field.pressSequentially('a'.repeat(CHARACTERS), { delay: 5 });
  // This first round isn't measured: it warms up the code, and the pause after it lets late work
  // finish before the measurement starts.
  await type();
  await page.waitForTimeout(1000);
  const type_on = async () => {
    await type();
    // Part of the measured step, so that script which runs shortly after the last key still
    // counts.
    await page.waitForTimeout(200);
  };
  const time = await work_of(session, type_on, 'ScriptDuration');
  await page.close();
  return time;
}

/**
 * One list of times per subject, in the order of the subjects; the table below finds each name's
 * times by that position and prints their median.
 */
const times = await in_turn(
  RUNS,
  Object.values(subjects).map((open) => () => time_of_typing(open)),
);
console.table(
  Object.fromEntries(
    Object.keys(subjects).map((name, at) => [
      name,
      { [`ms for ${CHARACTERS} characters`]: median(times[at] ?? []).toFixed(1) },
    ]),
  ),
);
await browser.close();
await server.close();
