/**
 * A list of 10,000 things that the runtime draws, beside the same rows written by hand:
 * `npm run bench:scrolling`. Script time is that of the page's main thread, so that other work on the
 * machine hardly matters.
 */
import { chromium as browsers, type CDPSession, type Page } from '@playwright/test';
import { startServer } from '../example/server/server.ts';
import { chromium } from '../test/chromium.ts';
import { follow_work, load, open_by_hand } from './work.ts';

const { open_app } = await load<typeof import('../test/views.ts')>('./test/views.ts');
const { definition } = await load<typeof import('../example/app/definition.ts')>(
  './example/app/definition.ts',
);
const { books, line, row } = await load<typeof import('../example/elements/list_parts.ts')>(
  './example/elements/list_parts.ts',
);
const { its } = await load<typeof import('../example/app/parts/basics.ts')>(
  './example/app/parts/basics.ts',
);
const { view } = await load<typeof import('../example/elements/view.ts')>(
  './example/elements/view.ts',
);

const rows = { title: line(its('title_text')), author: line(its('author_text'), 13) };
const item = { type: 'VerticalListItem', properties: row, elements: rows };
const list = {
  type: 'VerticalList',
  properties: { ...books, separators: 'inset' },
  elements: { item },
};
const scrolled = { ...view('scrolled', { list }, {}, { view_type: 'vertical_list' }) };

const COUNT = 10_000;
const DISTANCE = 15_000;
const server = await startServer();
const number = (at: number) => String(at).padStart(5, '0');
server.write(
  Array.from({ length: COUNT }, (_, at) => ({
    id: `1700000000005x${number(at).padStart(18, '0')}`,
    type: 'custom.book',
    changes: { title_text: `Book ${number(at)}`, author_text: `Author ${at % 97}` },
  })),
);
const browser = await browsers.launch({ executablePath: chromium() });

const subjects: Record<string, (page: Page) => Promise<void>> = {
  'by hand': (page) => open_by_hand(page, server, 'list_by_hand.js'),
  runtime: (page) =>
    open_app(page, server, { views: [scrolled], user_types: definition.user_types }),
};

const scroller = `[...document.querySelectorAll('div')].findLast((one) => one.scrollHeight > one.clientHeight + 500 && getComputedStyle(one).overflowY !== 'visible')`;

async function figures(session: CDPSession) {
  await session.send('HeapProfiler.collectGarbage');
  const { metrics } = await session.send('Performance.getMetrics');
  const of = (wanted: string) => metrics.find(({ name }) => name === wanted)?.value ?? Number.NaN;
  return {
    script: of('ScriptDuration') * 1000,
    heap: of('JSHeapUsedSize') / 1e6,
    nodes: of('Nodes'),
  };
}

async function scroll(page: Page, session: CDPSession, label: string) {
  await page.evaluate(`(() => {
    globalThis.frames = [];
    let last = performance.now();
    const look = (now) => { frames.push(now - last); last = now; frame = requestAnimationFrame(look); };
    globalThis.frame = requestAnimationFrame(look);
  })()`);
  const before = await figures(session);
  for (const yDistance of [-DISTANCE, DISTANCE, -DISTANCE]) {
    await session.send('Input.synthesizeScrollGesture', { x: 200, y: 400, yDistance, speed: 3000 });
  }
  const after = await figures(session);
  const frames = (await page.evaluate('cancelAnimationFrame(frame), frames')) as number[];
  console.log(label, {
    script_ms: Math.round(after.script - before.script),
    late_of_100: ((100 * frames.filter((time) => time > 20).length) / frames.length).toFixed(1),
    frames: frames.length,
    heap_mb: (after.heap - before.heap).toFixed(1),
    nodes: after.nodes - before.nodes,
  });
}

async function measure(name: string, open: (page: Page) => Promise<void>) {
  const viewport = { width: 390, height: 844 };
  const page = await browser.newPage({ baseURL: server.url, viewport });
  await open(page);
  await page.getByText('Book 00001').waitFor();
  const session = await follow_work(page);
  await scroll(page, session, `${name}, at the top`);
  await scroll(page, session, `${name}, at the top again`);
  const begin = Date.now();
  while (Date.now() - begin < 90_000) {
    const at = (await page.evaluate(
      `((one) => { one.scrollTop = Math.min(5000 * 59, one.scrollHeight); return one.scrollTop })(${scroller})`,
    )) as number;
    if (at > 290_000) break;
    await page.waitForTimeout(20);
  }
  console.log('reached after', Date.now() - begin);
  await page.waitForTimeout(1000);
  await scroll(page, session, `${name}, behind row 5000`);
  await scroll(page, session, `${name}, behind row 5000 again`);
  await page.close();
}
// Side by side, so that a busy machine treats them alike.
await Promise.all(Object.entries(subjects).map(([name, open]) => measure(name, open)));
await browser.close();
await server.close();
process.exit(0);
