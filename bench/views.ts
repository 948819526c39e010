/**
 * Views that the runtime draws, beside the same ones written by hand: `npm run bench:views`. Counts the
 * time that the page's main thread works, so that other work on the machine hardly matters.
 */
import { chromium as browsers, type Page } from '@playwright/test';
import { startServer } from '../example/server/server.ts';
import { chromium } from '../test/chromium.ts';
import { follow_work, load, median, work_of } from './work.ts';

const { ship } = await load<typeof import('../example/app/ship.ts')>('./example/app/ship.ts');

const RUNS = 3;
/** The first of them warm up the code. */
const OPENINGS = 16;
const CHANGES = 40;

/** As many groups with one group in each. The colour of one can follow a parameter of the view. */
function groups_app(count: number, changes: boolean) {
  const fixed = { container_layout: 'column', background_style: 'bgcolor', fit_height: true };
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
  const group = (order: number, states?: object) => ({
    id: `outer${order}`,
    type: 'Group',
    properties: { ...outer, order },
    elements: { inner: { id: `inner${order}`, type: 'Group', properties: inner, states } },
  });
  const is_marked = {
    type: 'GetElement',
    properties: { element_id: 'groups' },
    next: { type: 'Message', name: 'param_marked' },
  };
  const follows = { 0: { condition: is_marked, properties: { bgcolor: '#FF0000' } } };
  const view = (id: string, elements: object, parameters = {}) => ({
    id,
    name: id,
    type: 'Page',
    is_mobile_view: true,
    elements,
    properties: {
      container_layout: 'column',
      element_version: 5,
      responsive_version: 1,
      parameters,
    },
  });
  const marked = { param_id: 'marked', param_name: 'Marked', editor_type: 'Checkbox' };
  const elements = Array.from({ length: count }, (_, at) =>
    group(at, changes && !at ? follows : undefined),
  );
  const texts = Array.from({ length: 100 }, (_, order) => ({
    id: `text${order}`,
    type: 'Text',
    properties: { text: `Text ${order}`, order, fit_height: true, font_size: 16 },
  }));
  const buttons = Array.from({ length: 20 }, (_, number) => ({
    id: `button${number}`,
    type: 'Button',
    properties: {
      text: `Button ${number}`,
      button_type: 'label_icon',
      icon: 'phosphor star',
      order: 100 + number,
      single_height: true,
      min_height_css: '48px',
    },
  }));
  // A card of a text and a button: a hundred of them written out, and one that is placed as often.
  const card_properties = { ...fixed, min_height_css: '80px', bgcolor: '#EEF2F5' };
  const card = (end: string) => ({
    text: { id: `card_text${end}`, type: 'Text', properties: { text: 'A card', order: 1 } },
    button: { id: `card_button${end}`, type: 'Button', properties: { text: 'Open', order: 2 } },
  });
  const cards = Array.from({ length: 100 }, (_, order) => ({
    id: `card${order}`,
    type: 'Group',
    elements: card(`${order}`),
    properties: { ...card_properties, order },
  }));
  const placements = Array.from({ length: 100 }, (_, order) => ({
    id: `placed${order}`,
    type: 'CustomElement',
    properties: { custom_id: 'card', fit_height: true, min_height_css: '80px', order },
  }));
  const definition = {
    id: 'card',
    name: 'card',
    type: 'CustomDefinition',
    elements: card(''),
    properties: { ...card_properties, element_version: 5, responsive_version: 1 },
  };
  // Views are opened by workflows, and read as soon as one leads to them.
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
  return ship({
    element_definitions: { card: definition },
    _id: 'groups',
    app_version: 'live',
    last_change: 1,
    settings: { client_safe: { kestro_version: 30, initial_mobile_view: 'first' } },
    mobile_views: {
      first: { ...view('first', {}), workflows: { 0: leads_on } },
      groups: view('groups', { ...elements }, { 0: marked }),
      texts: view('texts', { ...[...texts, ...buttons] }),
      written_out: view('written_out', { ...cards }),
      placed: view('placed', { ...placements }),
    },
  });
}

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
const { url } = server;
const browser = await browsers.launch({ executablePath: chromium() });

type Open = () => Promise<Page>;

const by_hand: Open = async () => {
  const page = await browser.newPage();
  await page.route('**/index-*.js', (route) => route.fulfill({ path: 'dist/by_hand.js' }));
  await page.goto(url);
  return page;
};

const by_runtime =
  (count: number, changes = false): Open =>
  async () => {
    const page = await browser.newPage();
    const data = { ...groups_app(count, changes), base_url: url, translation_data: { en_us: {} } };
    await page.addInitScript(
      (given) => {
        globalThis.example_start_properties = given as never;
      },
      { originallyBundledAppData: data },
    );
    await page.goto(url);
    await page.evaluate(steps_of_runtime);
    return page;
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
  const page = await open();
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
const results = subjects.map((): Figures[] => []);
// In turn, so that a busy machine treats them alike.
for (let run = 0; run < RUNS; run++) {
  for (const [at, [, measure]] of subjects.entries()) results[at]?.push(await measure());
}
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
