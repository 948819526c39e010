/** Views that the runtime draws, beside the same ones written by hand: `npm run bench:views`. */
import { chromium as browsers, type Page } from '@playwright/test';
import { startServer } from '../example/server/server.ts';
import { chromium } from '../test/chromium.ts';
import { follow_work, in_turn, load, median, open_by_hand, work_of } from './work.ts';

const { element, open_app, reusable, view } =
  await load<typeof import('../test/views.ts')>('./test/views.ts');
const { value } = await load<typeof import('../example/app/stored_forms.ts')>(
  './example/app/stored_forms.ts',
);

const RUNS = 3;
/** The first of them warm up the code. */
const OPENINGS = 16;
const CHANGES = 40;

const many = <T>(count: number, make: (order: number) => T) =>
  Array.from({ length: count }, (_, order) => make(order));
const fixed = { container_layout: 'column', background_style: 'bgcolor', fit_height: true };

/** As many groups with one group in each. The colour of one can follow a parameter of the view. */
function groups(count: number, changes: boolean) {
  const inner = { ...fixed, order: 1, min_height_css: '10px', bgcolor: '#FFFFFF' };
  const outer = {
    ...fixed,
    min_height_css: '30px',
    margin_top: 4,
    bgcolor: '#3B6E8F',
    padding_top: 4,
    padding_right: 4,
    padding_bottom: 4,
    padding_left: 4,
    border_roundness: 8,
  };
  const condition = value('GetElement', { element_id: 'groups' }, { name: 'param_marked' });
  const follows = { 0: { condition, properties: { bgcolor: '#FF0000' } } };
  const marked = { param_id: 'marked', param_name: 'Marked', editor_type: 'Checkbox' };
  const elements = many(count, (order) => {
    const states = changes && !order ? follows : undefined;
    const inside = element('Group', `inner${order}`, inner, { states });
    return element('Group', `outer${order}`, { ...outer, order }, { elements: [inside] });
  });
  return view('groups', { parameters: { 0: marked } }, { elements });
}

const text = (order: number) =>
  element('Text', `text${order}`, {
    text: `Text ${order}`,
    order,
    fit_height: true,
    font_size: 16,
  });
const button = (number: number) =>
  element('Button', `button${number}`, {
    text: `Button ${number}`,
    button_type: 'label_icon',
    icon: 'phosphor star',
    order: 100 + number,
    single_height: true,
    min_height_css: '48px',
  });
const texts = view('texts', {}, { elements: [...many(100, text), ...many(20, button)] });

// A card of a text and a button: a hundred of them written out, and one that is placed as often.
const card = { ...fixed, min_height_css: '80px', bgcolor: '#EEF2F5' };
const on_card = (end = '') => ({
  elements: [
    element('Text', `card_text${end}`, { text: 'A card', order: 1 }),
    element('Button', `card_button${end}`, { text: 'Open', order: 2 }),
  ],
});
const written_out = many(100, (order) =>
  element('Group', `card${order}`, { ...card, order }, on_card(`${order}`)),
);
const placed = many(100, (order) =>
  element('CustomElement', `placed${order}`, {
    custom_id: 'card',
    fit_height: true,
    min_height_css: '80px',
    order,
  }),
);

/** Views are opened by workflows, and read as soon as one leads to them. */
const leads_on = {
  id: 'leads_on',
  type: 'ButtonClicked',
  properties: { element_id: 'first' },
  actions: {
    ...['groups', 'texts', 'written_out', 'placed'].map((element_id) => ({
      id: `to_${element_id}`,
      type: 'MobileNavigate',
      properties: { element_id },
    })),
  },
};

/** Runs in a page of the runtime: the steps that the page written by hand brings itself. */
function steps_of_runtime(): void {
  const view = () => globalThis.Lib?.()?.native_bridge.currentView;
  globalThis.steps = {
    is_ready: () => !!view(),
    open: (name) => view().message('push_page', name, {}),
    leave: () => view().message('go_back'),
  };
  globalThis.set_colour = (colour) => view().state('param_marked', colour === '#FF0000');
}

const server = await startServer();
const browser = await browsers.launch({ executablePath: chromium() });

type Open = (page: Page) => Promise<void>;

const by_hand: Open = (page) => open_by_hand(page, server, 'by_hand.js');

const by_runtime =
  (count: number, changes = false): Open =>
  async (page) => {
    const views = [
      view('first', {}, { workflows: [leads_on] }),
      groups(count, changes),
      texts,
      view('written_out', {}, { elements: written_out }),
      view('placed', {}, { elements: placed }),
    ];
    await open_app(page, server, {
      views,
      element_definitions: [reusable('card', card, on_card())],
    });
    await page.evaluate(steps_of_runtime);
  };

/** Makes the step, and waits until as many views as come or go with it are painted. */
const paint = (page: Page, step: string, views: number) =>
  page.evaluate(`new Promise((done) => {
    const count = () => document.querySelectorAll('div').length;
    const before = count();
    const look = () => {
      if (Math.abs(count() - before) < ${views}) requestAnimationFrame(look);
      else requestAnimationFrame(() => setTimeout(done));
    };
    steps.${step};
    look();
  })`);

async function start(open: Open) {
  const page = await browser.newPage({ baseURL: server.url });
  await open(page);
  await page.waitForFunction('steps.is_ready()');
  await page.waitForTimeout(1500);
  return { page, session: await follow_work(page) };
}

async function measure_openings(open: Open, view: string) {
  const { page, session } = await start(open);
  const opening = () => work_of(session, () => paint(page, `open('${view}')`, 200));
  const first = await opening();
  const later: number[] = [];
  for (let count = 0; count < OPENINGS; count++) {
    await paint(page, 'leave()', 200);
    // The events of the last opening come after half a second.
    await page.waitForTimeout(700);
    later.push(await opening());
  }
  await page.close();
  return { 'first opening': first, 'later openings': median(later.slice(OPENINGS >> 1)) };
}

async function measure_changes(open: Open, count: number) {
  const { page, session } = await start(open);
  await paint(page, "open('groups')", 2 * count);
  await page.waitForTimeout(1500);
  const change = (times: number) =>
    page.evaluate(`(async () => {
      for (let change = 0; change < ${times}; change++) {
        set_colour(change % 2 ? '#FFFFFF' : '#FF0000');
        await new Promise((resume) => setTimeout(resume, 30));
      }
    })()`);
  await change(CHANGES);
  const work = await work_of(session, () => change(CHANGES));
  await page.close();
  return { 'one change': work / CHANGES };
}

type Figures = Record<string, number>;
const subjects: Array<[name: string, measure: () => Promise<Figures>]> = [
  ['by hand', () => measure_openings(by_hand, 'groups')],
  ['runtime', () => measure_openings(by_runtime(100), 'groups')],
  ['texts and buttons by hand', () => measure_openings(by_hand, 'texts')],
  ['texts and buttons', () => measure_openings(by_runtime(100), 'texts')],
  ['cards written out', () => measure_openings(by_runtime(100), 'written_out')],
  ['one card placed', () => measure_openings(by_runtime(100), 'placed')],
  ['by hand', () => measure_changes(by_hand, 100)],
  ['runtime', () => measure_changes(by_runtime(100, true), 100)],
  ['runtime, 10 groups', () => measure_changes(by_runtime(10, true), 10)],
  ['runtime, 1000 groups', () => measure_changes(by_runtime(1000, true), 1000)],
];
const results = await in_turn(
  RUNS,
  subjects.map(([, measure]) => measure),
);
const table: Record<string, Record<string, string>> = {};
for (const [at, [name]] of subjects.entries()) {
  const of_subject = results[at] ?? [];
  for (const figure of Object.keys(of_subject[0] ?? {})) {
    const milliseconds = median(of_subject.map((figures) => figures[figure] ?? Number.NaN));
    table[name] = { ...table[name], [figure]: milliseconds.toFixed(2) };
  }
}
console.table(table);
await browser.close();
await server.close();
