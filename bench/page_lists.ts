/** Lists of web pages that become longer, beside the same nodes written by hand: `npm run bench:pages`. */
import { chromium as browsers, type Page } from '@playwright/test';
import { startServer } from '../example/server/server.ts';
import { chromium } from '../test/chromium.ts';
import { BY_HAND, build_by_hand } from './pages/build.ts';
import { follow_work, load, median, work_of } from './work.ts';

const { element, open_page, web_page } =
  await load<typeof import('../test/views.ts')>('./test/views.ts');
const { drawn, older_page } =
  await load<typeof import('../test/older_pages.ts')>('./test/older_pages.ts');
const { flowing } = await load<typeof import('../example/app/older_layout.ts')>(
  './example/app/older_layout.ts',
);
const { value } = await load<typeof import('../example/app/stored_forms.ts')>(
  './example/app/stored_forms.ts',
);

/** The first of them warm up the code. */
const STEPS = 8;
const MORE = 500;

const fits = { fit_height: true, min_height_css: '0px' };
const words = [0, 1].map((order) =>
  element('Text', `text${order}`, { text: value('ElementParent'), ...fits, order }),
);
const list = element(
  'RepeatingGroup',
  'list',
  {
    group_type: 'text',
    container_layout: 'column',
    ...fits,
    fixed_rows: false,
    fixed_columns: false,
    show_all_items: true,
    cell_min_height_css: '40px',
    cell_min_width_css: '400px',
  },
  { elements: words },
);

/** The same on a page of the older layout, with one text. */
const line = { text: drawn('Text', [0, 0, 300, 30], { text: value('ElementParent') }) };
const older_list = {
  list: drawn(
    'RepeatingGroup',
    [0, 0, 300, 40],
    { group_type: 'text', layout_style: 'show_all', rows: 1 },
    { elements: line, responsive_data: flowing(300, line, [[['text']]]) },
  ),
};
const older = older_page({ width: 300 }, older_list, flowing(300, older_list, [[['list']]]));

const runtime = `(items) => Lib().element.get_page().find_instance_by_id_no_retry('list')
  .message('set_list_data', Lib().db_instance().static_list('text', items))`;

async function measure(page: Page, show: string): Promise<Record<string, string>> {
  const session = await follow_work(page);
  await page.evaluate(`globalThis.show = ${show}`);
  const show_items = (count: number) =>
    work_of(session, () =>
      page.evaluate(`(async () => {
        show(Array.from({ length: ${count} }, (_, at) => 'item ' + at));
        // The runtime takes a moment to be sure that nothing else changes.
        await new Promise((done) => setTimeout(() => requestAnimationFrame(done), 100));
      })()`),
    );
  const times: number[] = [];
  for (let step = 0; step < STEPS; step++) times.push(await show_items(step * MORE));
  const one_more = await show_items((STEPS - 1) * MORE + 1);
  return {
    [`${MORE} more items`]: median(times.slice(STEPS >> 1)).toFixed(1),
    'one more': one_more.toFixed(1),
  };
}

await build_by_hand();
const server = await startServer();
const browser = await browsers.launch({ executablePath: chromium() });
const table: Record<string, Record<string, string>> = {};
for (const [name, index, show] of [
  ['by hand', web_page('index'), 'draw_list_by_hand()'],
  ['runtime', web_page('index', {}, { elements: [list] }), runtime],
  ['runtime, older page', older, runtime],
] as const) {
  const page = await browser.newPage();
  await open_page(page, server, { pages: [index] });
  await page.addScriptTag({ path: BY_HAND });
  table[name] = await measure(page, show);
  await page.close();
}
console.table(table);
await browser.close();
await server.close();
