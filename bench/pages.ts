/**
 * Web pages that the runtime draws, beside the same nodes written by hand: `npm run bench:pages`.
 */
import { chromium as browsers, type Page } from '@playwright/test';
import { startServer } from '../example/server/server.ts';
import { chromium } from '../test/chromium.ts';
import { BY_HAND, build_by_hand } from './pages/build.ts';
import { follow_work, load, median, work_of } from './work.ts';

const { element, open_page, web_page } =
  await load<typeof import('../test/views.ts')>('./test/views.ts');
const { value } = await load<typeof import('../example/app/stored_forms.ts')>(
  './example/app/stored_forms.ts',
);

/** The first of them warm up the code. */
const DRAWS = 16;

await build_by_hand();

const fixed = { fit_height: true, min_height_css: '0px' };
const card = {
  background_style: 'bgcolor',
  bgcolor: '#FFFDFB',
  border_style: 'solid',
  border_width: 1,
  border_color: '#8F7085',
  border_roundness: 8,
  padding_top: 4,
  padding_right: 4,
  padding_bottom: 4,
  padding_left: 4,
};
const words = { font_family: 'Lato', font_weight: '700', font_size: 16, font_color: '#33192B' };
const text = (order: number, place = order) =>
  element('Text', `text${order}`, { ...fixed, ...words, text: `Text ${order}`, order: place });

/** What is drawn, by the name that both sides know. */
const kinds = {
  groups(order: number) {
    const layout = { ...fixed, ...card, container_layout: 'column', order };
    return element('Group', `group${order}`, layout, { elements: [text(order, 0)] });
  },
  texts: (order: number) => text(order),
  buttons: (order: number) =>
    element('Button', `button${order}`, {
      ...fixed,
      ...words,
      order,
      button_type: 'label_icon',
      text: `Button ${order}`,
      icon: 'phosphor star',
    }),
};

const tea = { name_text: { display: 'name', value: 'text' } };
const everyone = { permissions: { view_all: true, search_for: true } };
const user_types = { tea: { display: 'Tea', fields: tea, privacy_role: { everyone } } };

/** One list with so many choices, by where these come from. */
const lists = {
  choices: (count: number) => ({
    choices: Array.from({ length: count }, (_, order) => `Choice ${order}`).join('\n'),
  }),
  things: () => ({
    choices_style: 'dynamic',
    dynamic_type: 'custom.tea',
    data_source: value('Search', { type_to_find: 'custom.tea' }),
    option_display_expression: value('InjectedValue', {}, { name: 'name_text' }),
  }),
};
type Kind = keyof typeof kinds | keyof typeof lists;

const is_list = (kind: Kind): kind is keyof typeof lists => kind in lists;

function elements_of(kind: Kind, count: number) {
  if (is_list(kind)) return [element('Dropdown', 'list', { ...fixed, ...lists[kind](count) })];
  return Array.from({ length: count }, (_, order) => kinds[kind](order));
}

const server = await startServer();
const browser = await browsers.launch({ executablePath: chromium() });

async function open(kind: Kind, count: number): Promise<Page> {
  const page = await browser.newPage();
  const empty = web_page('empty');
  const full = web_page('full', {}, { elements: elements_of(kind, count) });
  if (kind === 'things') {
    const thing = (name_text: string) => ({
      id: name_text,
      type: 'custom.tea',
      changes: { name_text },
    });
    server.write(Array.from({ length: count }, (_, order) => thing(`Choice ${order}`)));
  }
  await open_page(page, server, { pages: [empty, full], user_types });
  await page.addScriptTag({ path: BY_HAND });
  return page;
}

/** Draws and removes the page time after time. */
async function measure(page: Page, [draw, remove]: readonly [string, string]) {
  const session = await follow_work(page);
  const run = (step: string) =>
    page.evaluate(`(async () => {
      ${step};
      await new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
    })()`);
  const times: number[] = [];
  let whole = Number.NaN;
  for (let count = 0; count < DRAWS; count++) {
    const time = await work_of(session, () => run(draw));
    times.push(time);
    const rest = await work_of(session, () => page.evaluate(until_whole));
    if (!count) whole = time + rest;
    await run(remove);
    await page.waitForTimeout(200);
  }
  return {
    'first draw': times[0] ?? Number.NaN,
    'until whole': whole,
    'later draws': median(times.slice(DRAWS >> 1)),
  };
}

/** The runtime draws a long page in pieces. */
const until_whole = `new Promise((done) => {
  const { pieces } = globalThis.Lib?.().element.get_page() ?? {};
  const look = () => (!pieces || pieces.is_whole.is_turned() ? done() : requestAnimationFrame(look));
  look();
})`;

const by_runtime = [
  "Lib().element.display(appquery.get_page_by_name('full'))",
  'Lib().element.get_page().destroy()',
] as const;
const by_hand = (kind: Kind, count: number) =>
  [`globalThis.remove = draw_by_hand('${kind}', ${count})`, 'remove()'] as const;

const pages: [Kind, count: number][] = [
  ['texts', 500],
  ['buttons', 500],
  ['groups', 500],
  ['groups', 1600],
  ['groups', 3200],
  ['choices', 5000],
  ['things', 5000],
];

const table: Record<string, Record<string, string>> = {};
for (const [kind, count] of pages) {
  for (const [name, steps] of [
    ['by hand', by_hand(kind, count)],
    ['runtime', by_runtime],
  ] as const) {
    const page = await open(kind, count);
    const figures = await measure(page, steps);
    await page.close();
    table[`${count} ${kind}, ${name}`] = Object.fromEntries(
      Object.entries(figures).map(([figure, time]) => [figure, time.toFixed(1)]),
    );
  }
}
console.table(table);
await browser.close();
await server.close();
