/*
 * Drives the app editor in real browsers and checks what authors, visitors and phones get to see.
 * A test has the server run a small definition, opens an editor for each author, edits through
 * buttons and labelled fields, and then looks at the canvas, at labels such as 'Saving' and
 * 'Publishing' or at a visitor's page. Colleagues get an edit once it is saved, phones and
 * visitors once it is published, so it matters which label is waited for. Delays and failures are
 * made on purpose, by going offline, by holding requests or by having the server misbehave.
 */
import type { Browser, Locator, Page, Request } from '@playwright/test';
import { type Definition, ship } from '../../example/app/ship.ts';
import {
  type Action,
  by_id,
  on_tap,
  type Stored,
  text,
  told_by,
} from '../../example/app/stored_forms.ts';
import { translation_data } from '../../example/app/texts.ts';
import type { RunningServer } from '../../example/server/server.ts';
import { expect, sign_in_author, test } from '../fixtures.ts';
import { host_gives } from '../start.ts';
import { element, view, web_address, web_page } from '../views.ts';

test.use({ https: true });

// The editor has the styles a moment later than the page.
const title = element('Text', 'title', { text: 'To do', order: 1 }, { style: 'Text_big_' });
/**
 * The app that the tests start from: a view 'home' with the text 'To do' and a web page 'index'
 * with the text 'Closed'. Tests that need another app spread this one into a new object and leave
 * it unchanged.
 */
const definition = {
  _id: 'example',
  app_version: 'live',
  settings: {
    client_safe: {
      kestro_version: 30,
      app_language: 'en_us',
      initial_mobile_view: 'home',
      project: { mobile_app_editor: true, web_app_editor: false },
    },
  },
  mobile_views: by_id(view('home', { view_type: 'scrollable' }, { elements: [title] })),
  pages: by_id(web_page('index', {}, { elements: [element('Text', 'hours', { text: 'Closed' })] })),
  user_types: {},
  styles: by_id({ id: 'Text_big_', type: 'Text', display: 'Big', properties: { font_size: 24 } }),
} as unknown as Definition;

const app_data = ({ url }: RunningServer) => ({
  ...ship(definition),
  base_url: url,
  translation_data,
});

/** Each author has a browser of his own. */
async function open_editor(
  browser: Browser,
  server: RunningServer,
  name = 'index',
  errors: string[] = [],
): Promise<Page> {
  // `browser.newPage` makes a context of its own, so cookies and `setOffline` concern this author
  // alone.
  const page = await browser.newPage({ ignoreHTTPSErrors: true });
  await sign_in_author(page.context(), server);
  await page.addInitScript((app_data) => {
    globalThis.example_page_properties = { app_data };
  }, app_data(server));
  page.on('console', (message) => {
    // Failed requests are logged as errors by the browser itself. Tests that go offline or have
    // the server answer 500 cause them on purpose, so they don't count.
    const is_of_network = message.text().startsWith('Failed to load resource');
    if (message.type() === 'error' && !is_of_network) errors.push(message.text());
  });
  // Answers to the dialogs of this page, in turn: the first gets 'Done', the second 'Second',
  // later ones 'Done' again. A dialog that asks for no text uses up a name, too. Tests rely on
  // this for the names of new views and pages.
  const names = ['Done', 'Second'];
  page.on('dialog', (dialog) => dialog.accept(names.shift() ?? 'Done'));
  await page.goto(`${web_address(server, 'editor')}/page?id=example&tab=Design&name=${name}`);
  return page;
}

/**
 * `exact` matters: without it 'Done' would match 'Delete Done' as well.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

/**
 * Leaves the field afterwards, which ends the edit. Tests of half-finished typing use `fill` or
 * the keyboard directly instead.
 */
async function write(page: Page, label: string, text: string): Promise<void> {
  const field = page.getByLabel(label, { exact: true });
  await field.fill(text);
  await field.blur();
}

async function publish(author: Page): Promise<void> {
  await press(author, 'Publish');
  await expect(author.getByLabel('Publishing')).toHaveText('Published');
}

const canvas = (page: Page) => page.getByLabel('Canvas');

/** The phone has the app as it is now, and is still to open it. */
const install = (phone: Page, server: RunningServer, base_url = '') =>
  host_gives(phone, {
    originallyBundledAppData: { ...app_data(server), base_url },
    originallyBundledMetadata: { timestamp: 1 },
    runtimeVersion: '7',
  });

test('two authors make an app side by side, also in a tunnel, and its phone follows', async ({
  browser,
  page: phone,
  server,
  baseURL,
}) => {
  server.serve(definition);
  await install(phone, server, baseURL);
  const errors: string[] = [];
  const [ann, bob] = await Promise.all([
    open_editor(browser, server, 'home', errors),
    open_editor(browser, server, 'home', errors),
  ]);
  await phone.goto('/index.html');
  await expect(phone.getByText('To do')).toBeVisible();
  for (const author of [ann, bob]) await expect(canvas(author)).toContainText('To do');

  await Promise.all([
    ann.getByLabel('New element').selectOption('Input'),
    bob.getByLabel('New element').selectOption('Button'),
  ]);
  for (const author of [ann, bob]) {
    await expect(author.getByLabel('Elements').getByRole('button')).toHaveText([
      /title/,
      /Input|Button/,
      /Input|Button/,
    ]);
  }

  // Bob selects the title before he goes offline; from then on both edit the same text, and Ann
  // alone removes the button.
  await press(ann, 'Button');
  await press(bob, 'title');
  await bob.context().setOffline(true);
  await write(bob, 'text', 'From the tunnel');
  await press(ann, 'Delete');
  await press(ann, 'title');
  await write(ann, 'text', 'From the office');
  await press(ann, 'New view');
  await press(ann, 'home');
  await expect(ann.getByLabel('Saving')).toHaveText('Saved');
  await expect(canvas(ann)).toContainText('From the office');
  await expect(canvas(bob)).toContainText('From the tunnel');
  await expect(bob.getByLabel('Saving')).not.toHaveText('Saved');

  await bob.context().setOffline(false);
  // Bob's words were written first but reach the server last, and they replace Ann's for both.
  // What does not clash is kept from Ann: her new view and the removed button.
  await expect(bob.getByLabel('Saving')).toHaveText('Saved');
  for (const author of [ann, bob]) {
    await expect(author.getByRole('button', { name: 'Done' })).toBeVisible();
    await expect(canvas(author)).toContainText('From the tunnel');
    await expect(author.getByLabel('Elements').getByRole('button')).toHaveText(['title', 'Input']);
  }
  await press(ann, 'Publish');
  // The phone was opened before and is not reloaded: publishing alone has to bring it the new text
  // and the input.
  await expect(phone.getByText('From the tunnel')).toBeVisible();
  await expect(phone.getByRole('textbox')).toBeVisible();
  expect(errors).toEqual([]);
});

test('an app made from nothing, with a step taken back, opens on phones with its first view', async ({
  browser,
  page: phone,
  server,
  baseURL,
}) => {
  // No views, pages or settings: what the phone needs to open the app, its first view included,
  // has to come from the author's steps.
  const empty = { ...definition, mobile_views: {}, pages: {}, settings: { client_safe: {} } };
  server.serve(empty as unknown as Definition);
  await install(phone, server, baseURL);
  const errors: string[] = [];
  const author = await open_editor(browser, server, 'home', errors);
  await press(author, 'New view');
  await author.getByLabel('New element').selectOption('Text');
  await press(author, 'Text');
  await write(author, 'text', 'Quotes and invoices');
  // Undo has to bring the element back with the text written into it, not as it was when added.
  await press(author, 'Delete');
  await expect(canvas(author)).not.toContainText('Quotes and invoices');
  await press(author, 'Undo');
  await expect(canvas(author)).toContainText('Quotes and invoices');
  // Phones open it from now on, since the first view goes.
  await press(author, 'Text');
  await press(author, 'Copy');
  // The second view is named 'Second' by the dialog, so 'Done' below is the first one, which goes
  // while the copied text stays in the other.
  await press(author, 'New view');
  await press(author, 'Paste');
  await press(author, 'Done');
  await press(author, 'Delete Done');
  await expect(author.getByRole('button', { name: 'Done', exact: true })).toHaveCount(0);
  await publish(author);
  await phone.goto('/index.html');
  await expect(phone.getByText('Quotes and invoices')).toBeVisible();
  expect(errors).toEqual([]);
});

test('who has a web page open hears that it was published anew, and finds the last edit there', async ({
  browser,
  page: visitor,
  server,
}) => {
  server.serve(definition);
  const author = await open_editor(browser, server);
  await press(author, 'hours');
  await visitor.goto(web_address(server));
  await expect(visitor.getByText('Closed')).toBeVisible();

  // Neither blurred nor waited for: the page is reloaded in the middle of the edit, which must be
  // kept all the same.
  await author.getByLabel('text', { exact: true }).fill('Open');
  await author.reload();
  await expect(author.getByLabel('text', { exact: true })).toHaveValue('Open');
  await write(author, 'text', 'Open until 5');
  await press(author, 'Publish');
  await visitor.locator('.bad-revision').click();
  await expect(visitor.getByText('Open until 5')).toBeVisible();
  await expect(visitor.locator('.bad-revision')).toHaveCount(0);
  // This edit is not published, so going back must drop it and bring 'Open until 5', which is.
  await write(author, 'text', 'Open all night');
  await press(author, 'Back to what is published');
  await expect(author.getByLabel('text', { exact: true })).toHaveValue('Open until 5');
});

/** What the author publishes is on its way until `arrive` is called. */
async function hold_publication(author: Page) {
  // The promise is shared by the publications held back, so after `arrive` later ones pass without
  // waiting. `leaves` is set up here, before the author presses 'Publish', or a quick request
  // could be missed.
  const { promise: arrival, resolve: arrive } = Promise.withResolvers<void>();
  // Edits are written to the same address. A publication is told from them by the quoted word
  // 'live' in its body; a request without a body is none.
  const is_published = (request: Request) => !!request.postData()?.includes('"live"');
  const leaves = author.waitForRequest(is_published);
  await author.route('**/appeditor/write', async (route) => {
    if (is_published(route.request())) await arrival;
    await route.continue();
  });
  return { leaves, arrive };
}

test('a request to publish that comes late takes back nothing that a colleague has published', async ({
  browser,
  page: visitor,
  server,
}) => {
  server.serve(definition);
  const [ann, bob] = [await open_editor(browser, server), await open_editor(browser, server)];
  const edit = async (author: Page, words: string) => {
    await press(author, 'hours');
    await write(author, 'text', words);
    await press(author, 'Publish');
  };
  const { leaves, arrive } = await hold_publication(ann);
  await edit(ann, 'Open');
  // Ann's request must have left before Bob starts, so that it is founded on the state without his
  // publication.
  await leaves;
  await edit(bob, 'Open daily');
  await expect(bob.getByLabel('Publishing')).toHaveText('Published');
  arrive();
  // Ann is told that her late request was refused, and the visitor sees Bob's text and not 'Open'.
  await expect(ann.getByLabel('Publishing')).toHaveText(/^Not published: a colleague has/);
  await visitor.goto(web_address(server));
  await expect(visitor.getByText('Open daily')).toBeVisible();
});

test('who publishes again before the first time has arrived publishes both, one after the other', async ({
  browser,
  page: visitor,
  server,
}) => {
  server.serve(definition);
  const author = await open_editor(browser, server);
  const { leaves, arrive } = await hold_publication(author);
  await press(author, 'hours');
  await write(author, 'text', 'Open');
  await press(author, 'Publish');
  await leaves;
  await write(author, 'text', 'Open daily');
  await expect(author.getByLabel('Saving')).toHaveText('Saved');
  // The second publication is asked for while the first is still held. If it were dropped or
  // overtaken, the visitor would be left with 'Open' instead of 'Open daily'.
  await press(author, 'Publish');
  // Time enough for the second to look at what is published.
  await author.waitForTimeout(2000);
  arrive();
  await expect(author.getByLabel('Publishing')).toHaveText('Published');
  await visitor.goto(web_address(server));
  await expect(visitor.getByText('Open daily')).toBeVisible();
});

test('who publishes while the editor still loads a changed file publishes as soon as it is there', async ({
  browser,
  page: visitor,
  server,
}) => {
  server.serve(definition);
  const author = await open_editor(browser, server);
  await press(author, 'hours');
  await write(author, 'text', 'Open');
  await expect(author.getByLabel('Saving')).toHaveText('Saved');
  const { promise: arrival, resolve: arrive } = Promise.withResolvers<void>();
  await author.route('**/appeditor/load_*/**', async (route) => {
    await arrival;
    await route.continue();
  });
  // Waiting starts before `serve`, whose added page 'shop' makes the editor load something.
  const loads = author.waitForRequest('**/appeditor/load_*/**');
  const shop = web_page('shop', {}, { elements: [element('Text', 'price', { text: '5' })] });
  server.serve({ ...definition, pages: { ...definition.pages, shop } } as unknown as Definition);
  await loads;
  await press(author, 'Publish');
  // The press is remembered and not carried out yet: '…' stands until the load has arrived, and no
  // second press is needed.
  await expect(author.getByLabel('Publishing')).toHaveText('…');
  arrive();
  await expect(author.getByLabel('Publishing')).toHaveText('Published');
  await visitor.goto(web_address(server));
  await expect(visitor.getByText('Open')).toBeVisible();
});

test('what fails on a page that nobody has open, its author hears before his users have it', async ({
  browser,
  page: visitor,
  server,
}) => {
  // Two faults on parts that the author does not open: a text that reads from an element 'gone',
  // and a tab that leads to a view 'gone'. The index page itself is in order.
  const gone = text(told_by('gone', 'get_data'));
  const shop = web_page('shop', {}, { elements: [element('Text', 'price', { text: gone })] });
  const tab = element('TabItem', 'tab', { target_view: 'gone' });
  server.serve({
    ...definition,
    pages: { ...definition.pages, shop },
    global_elements: by_id(element('TabBar', 'bar', {}, { elements: [tab] })),
  } as unknown as Definition);
  const author = await open_editor(browser, server);
  const asked: string[] = [];
  author.on('dialog', (dialog) => asked.push(dialog.message()));
  await press(author, 'hours');
  for (const words of ['Open', 'Open daily']) {
    await write(author, 'text', words);
    await publish(author);
  }
  // Published twice, but asked once: the same faults are not brought up again the second time.
  expect(asked).toHaveLength(1);
  expect(asked[0]).toContain('price: An expression reads from a deleted element');
  expect(asked[0]).toContain('tab: The view of this element was deleted');
  await visitor.goto(web_address(server));
  await expect(visitor.getByText('Open daily')).toBeVisible();
});

test('what an author is typing stays while others edit beside him, and so does what they do', async ({
  browser,
  server,
}) => {
  server.serve(definition);
  const open = () => open_editor(browser, server);
  const [ann, bob] = await Promise.all([open(), open()]);
  const types = ann.getByLabel('Data types as text');
  const add_type = async (author: Page, name: string) => {
    await press(author, 'Create a new type...');
    await author.getByLabel('Name').fill(name);
    await press(author, 'Create');
  };

  await Promise.all([press(ann, 'hours'), press(bob, 'hours')]);
  // Typing is split in two around Bob's change. The second half goes to whatever has the focus, so
  // 'Open daily' comes out only if the field kept both its focus and its half-written text.
  await ann.getByLabel('text', { exact: true }).click();
  await ann.keyboard.press('Control+a');
  await ann.keyboard.type('Open ');
  await write(bob, 'Top', '12');
  await expect(ann.getByLabel('Top')).toHaveValue('12');
  await ann.keyboard.type('daily');
  await ann.keyboard.press('Tab');
  await expect(bob.getByLabel('text', { exact: true })).toHaveValue('Open daily');

  await add_type(ann, 'Order');
  await press(ann, 'Data');
  await ann.getByText('Data types as text').click();
  await expect(types).toHaveValue(/Order/);
  // `fill` does not leave the field, so Ann's change from 'Order' to 'Sale' is still a draft when
  // Bob's new type arrives.
  await types.fill((await types.inputValue()).replace('"Order"', '"Sale"'));
  await add_type(bob, 'Client');
  // Bob's browser shows it at once, and Ann's knows of it when it is in her own list.
  await expect(bob.getByLabel('Saving')).toHaveText('Saved');
  await expect
    .poll(() => ann.evaluate(`Lib().app().json.child('user_types').child('client').exists()`))
    .toBe(true);
  await expect(types).toHaveValue(/Sale/);
  await types.blur();
  // Leaving the field merges the draft with Bob's type. Their order is open, hence both patterns;
  // `s` lets `.` cross line breaks.
  await expect(types).toHaveValue(/Sale.*Client|Client.*Sale/s);

  // Both make the first option set.
  await press(bob, 'Data');
  const [of_ann, of_bob] = [ann, bob].map((author) => author.getByLabel('Option sets as text'));
  for (const author of [ann, bob]) await author.getByText('Option sets as text').click();
  // Two closing braces are missing, so the text is no JSON: Ann gets an alert and her draft stays.
  await of_ann?.fill('{"size": {"display": "Size"');
  await of_ann?.blur();
  await expect(ann.getByRole('alert')).toBeVisible();
  await of_bob?.fill('{"mood": {"display": "Mood"}}');
  await of_bob?.blur();
  await expect(bob.getByLabel('Saving')).toHaveText('Saved');
  // Ann's app must hold Bob's set before she completes her text; that is the case in which her old
  // draft could wipe it out.
  await expect
    .poll(() => ann.evaluate(`Lib().app().json.child('option_sets').child('mood').exists()`))
    .toBe(true);
  await of_ann?.press('End');
  await of_ann?.pressSequentially('}}');
  await of_ann?.blur();
  for (const sets of [of_ann, of_bob]) await expect(sets as Locator).toHaveValue(/Mood.*Size/s);
});

test('what an author adds to a new page is seen on the canvas, one below the other', async ({
  browser,
  server,
}) => {
  server.serve(definition);
  const author = await open_editor(browser, server);
  await press(author, 'New page');
  // The name from the dialog, 'Done', becomes 'done' for a page. `pressed` tells that the new page
  // is the open one.
  await expect(author.getByRole('button', { name: 'done', pressed: true })).toBeVisible();
  for (const type of ['Input', 'Dropdown']) {
    await author.getByLabel('New element').selectOption(type);
    await expect(author.getByRole('button', { name: type, exact: true })).toBeVisible();
  }
  // A box is null while its element is not visible. Polling goes on until both are there, the
  // second at y 48, where the first, 48 high, ends.
  const boxes = () =>
    Promise.all(['input', 'select'].map((kind) => canvas(author).locator(kind).boundingBox()));
  // What was added has the page drawn anew.
  const [size, x] = [{ width: 1000, height: 48 }, expect.any(Number)];
  await expect.poll(boxes).toEqual([
    { x, y: 0, ...size },
    { x, y: 48, ...size },
  ]);
});

test('an element is copied to another page with its workflow, and cut to stand elsewhere', async ({
  browser,
  page: visitor,
  server,
}) => {
  server.serve(definition);
  const author = await open_editor(browser, server);
  const add = (type: string) => author.getByLabel('New element').selectOption(type);
  const button = author.getByLabel('Elements').getByRole('button', { name: 'Button' });
  await add('Button');
  await press(author, 'Button');
  await press(author, 'When it is pressed…');
  await press(author, 'Copy');
  await press(author, 'New page');
  await press(author, 'Paste');
  await expect(button).toHaveCount(1);
  // The workflow was copied along with the button, and once: the new page lists a single event.
  await press(author, 'Workflow');
  await expect(author.getByRole('button', { name: 'Button is clicked' })).toHaveCount(1);

  await press(author, 'index');
  await press(author, 'Design');
  // It is still selected there.
  await press(author, 'Cut');
  await expect(button).toHaveCount(0);
  await press(author, 'Paste');
  await expect(button).toHaveCount(1);
  await publish(author);
  await visitor.goto(web_address(server));
  await expect(visitor.getByRole('button')).toBeVisible();
});

test('a reusable element is made, placed and seen', async ({ browser, page: visitor, server }) => {
  server.serve(definition);
  const author = await open_editor(browser, server);
  // Options are chosen by label, since a reusable element is listed under the name it was given,
  // here 'Done' from the dialog. The longer timeout leaves time for it to appear in the list.
  const add = (type: string) =>
    author.getByLabel('New element').selectOption({ label: type }, { timeout: 30_000 });
  await press(author, 'New reusable element');
  await expect(author.getByRole('button', { name: 'Done', pressed: true })).toBeVisible();
  await add('Text');
  await press(author, 'Text');
  await write(author, 'text', 'Fern & Sons');
  await press(author, 'index');
  await add('Done');
  await expect(canvas(author)).toContainText('Fern & Sons');
  await publish(author);
  await visitor.goto(web_address(server));
  await expect(visitor.getByText('Fern & Sons')).toBeVisible();
});

test('the editor opens although its server fails at first, and goes along with a page that gets another name', async ({
  browser,
  server,
}) => {
  const { settings, ...app } = definition as typeof definition & {
    settings: { client_safe: object };
  };
  server.serve({
    ...app,
    settings: { client_safe: { ...settings.client_safe, global_tab_bar: 'bar' } },
    // It is loaded later than the page.
    global_elements: by_id(element('TabBar', 'bar', {}, { elements: [element('TabItem', 'tab')] })),
  });
  // Both requests fail with status 500 at first, and the editor has to try again by itself, since
  // the test does not reload.
  for (const path of ['check_count', 'load_multiple_paths/example/test']) {
    server.misbehave({ path: `/appeditor/${path}`, status: 500, body: { message: 'Not now' } });
  }
  const errors: string[] = [];
  const bob = await open_editor(browser, server, 'index', errors);
  // Fills the browser's history: index, home, index. The steps back at the end go through it.
  for (const name of ['hours', 'home', 'index']) await press(bob, name);
  const ann = await open_editor(browser, server, 'index', errors);
  await press(ann, 'Rename');
  await expect(bob.getByRole('button', { name: 'Delete done' })).toBeVisible();
  await bob.reload();
  await expect(bob.getByLabel('text', { exact: true })).toHaveValue('Closed');
  await expect(canvas(bob)).toContainText('Closed');
  await bob.goBack();
  await expect(canvas(bob)).toContainText('To do');
  // This entry of the history was made while the page was still called 'index'; it must lead to
  // the renamed page.
  await bob.goBack();
  await expect(canvas(bob)).toContainText('Closed');
  expect(errors).toEqual([]);
});

test('who edits a step of a workflow finds his words in that step when a colleague has removed another', async ({
  browser,
  server,
}) => {
  const steps = ['One', 'Two', 'Three'].map(
    (subject): Action => ['SendEmail', { subject, to: 'ann@shop.example' }],
  );
  const parts = { elements: [element('Text', 'hours')], workflows: [on_tap('hours', ...steps)] };
  server.serve({
    ...definition,
    pages: by_id(web_page('index', {}, parts)),
  } as unknown as Definition);
  const authors = await Promise.all(
    ['ann', 'bob'].map(async () => {
      const author = await open_editor(browser, server);
      await press(author, 'Workflow');
      await press(author, 'hours is clicked');
      await author.getByText('Workflow as text').click();
      return author;
    }),
  );
  const texts = authors.map((author) => author.getByLabel('Workflow as text'));
  const [ann, bob] = authors as [Page, Page];
  const rewrite = async (text: Locator, change: (steps: Stored) => Stored) => {
    await expect(text).toHaveValue(/Three/);
    const stored = JSON.parse(await text.inputValue());
    await text.fill(JSON.stringify({ ...stored, actions: change(stored.actions) }));
    await text.blur();
  };
  await bob.context().setOffline(true);
  // Offline, Bob changes step 2, 'Three', to 'Bye'. Meanwhile Ann removes step 0, and the others
  // move up: 'Two' becomes 0 and 'Three' becomes 1. Bob's change must follow its step from 2 to 1
  // instead of being put at its old number.
  await rewrite(texts[1] as Locator, ({ 2: last, ...others }) => ({
    ...others,
    2: { ...(last as Stored), properties: { subject: 'Bye' } },
  }));
  await rewrite(texts[0] as Locator, ({ 1: second, 2: last }) => ({ 0: second, 1: last }));
  await expect(ann.getByLabel('Saving')).toHaveText('Saved');
  await bob.context().setOffline(false);
  for (const text of texts) {
    // Holds if neither 'One' nor 'Three' occurs and 'Two' comes before 'Bye'.
    await expect(text).toHaveValue(/^(?!.*(One|Three)).*Two.*Bye/s);
  }
  await expect(bob.getByLabel('Overwritten')).toHaveText('');
});

test('an author installs a plugin and mends its code, and visitors have it when it is published', async ({
  browser,
  page: visitor,
  server,
}) => {
  server.serve(definition);
  const author = await open_editor(browser, server);
  // Gives a plugin as text, whose clock appends `shown` to its canvas. `shown` is put in as code,
  // hence the quotes within the quotes.
  const clock = (shown: string) => {
    const fn = `function(instance, context) { instance.canvas.append(${shown}); }`;
    const code = { initialize: { fn } };
    const element = { display: 'Clock', category: 'visual elements', add_is_visible: true, code };
    return JSON.stringify({ human: 'Clocks', plugin_elements: { clock: element } });
  };
  await press(author, 'Plugins');
  // Two strings side by side are a syntax error in JavaScript. The alert must name the path of the
  // function at fault.
  await author.getByLabel('New plugin').fill(clock("'Noon' 'sharp'"));
  await author.getByLabel('New plugin').blur();
  await expect(author.getByRole('alert')).toHaveText(
    /^plugin_elements\.clock\.code\.initialize: SyntaxError/,
  );
  await author.getByLabel('New plugin').fill(clock("'Noon'"));
  await author.getByLabel('New plugin').blur();
  await expect(author.getByText('Clocks 1.0.0')).toBeVisible();
  await press(author, 'Design');
  await author.getByLabel('New element').selectOption({ label: 'Clock' }, { timeout: 30_000 });
  await expect(author.getByRole('button', { name: 'Clock', exact: true })).toBeVisible();
  await publish(author);
  await visitor.goto(web_address(server));
  await expect(visitor.getByText('Noon')).toBeVisible();

  await press(author, 'Plugins');
  await author.getByText('Clocks 1.0.0').click();
  await author.getByLabel('Clocks as text').fill(clock("'Midnight'"));
  await author.getByLabel('Clocks as text').blur();
  // The edited text makes a new version, 1.0.1, which the visitor has after 'Publish' and a click
  // on the notice.
  await expect(author.getByText('Clocks 1.0.1')).toBeVisible();
  await press(author, 'Publish');
  await visitor.locator('.bad-revision').click();
  await expect(visitor.getByText('Midnight')).toBeVisible();
});
