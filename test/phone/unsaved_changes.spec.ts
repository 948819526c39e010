/*
 * Checks what becomes of changes that the server has not taken yet: whether they outlast a closed
 * app, arrive in order, are taken back when refused, and whether the user hears of it. Most tests
 * cut the connection by aborting what matches SERVER and restore it with unroute. Meanwhile kept
 * counts the changes that wait in localStorage, and shown reads the notes on the screen. The phone
 * tests use one of two small views, a list of notes or a basket with a single note; the last test
 * uses a web page.
 */
import type { Page } from '@playwright/test';
import { height } from '../../example/app/parts/basics.ts';
import { in_order, on_tap, type Stored, told_by, value } from '../../example/app/stored_forms.ts';
import type { RunningServer } from '../../example/server/server.ts';
import { expect, sign_in, test } from '../fixtures.ts';
import { element, group, open_app, open_page, view, web_page } from '../views.ts';

/** All that the app asks its server; the app itself is on the phone. */
const SERVER = /elasticsearch|workflow|user\/hi/;

const is_typed = told_by('typed', 'get_data');
/**
 * The list is sorted by text and not by time, so the tests expect 'bread' before 'milk' although
 * it was saved later. Each row is an input bound to its note: an edit there is a change without a
 * workflow, whereas Save runs one.
 */
const notes = view(
  'notes',
  {},
  {
    elements: Object.values(
      in_order({
        typed: { type: 'Input', properties: { placeholder: 'New note', ...height(48) } },
        save: { type: 'Button', properties: { text: 'Save', ...height(48) } },
        leave: { type: 'Button', properties: { text: 'Sign out', ...height(48) } },
        list: {
          type: 'ShortList',
          properties: {
            group_type: 'custom.note',
            data_source: value('Search', { type_to_find: 'custom.note', sort_field: 'text_text' }),
          },
          elements: {
            row: {
              type: 'ShortListItem',
              properties: { container_layout: 'column', group_type: 'custom.note' },
              elements: {
                text: {
                  type: 'Input',
                  properties: { auto_binding: true, bind_field: 'text_text', ...height(48) },
                },
              },
            },
          },
        },
      }),
    ),
    workflows: [
      on_tap('leave', ['LogOut']),
      on_tap('save', [
        'NewThing',
        { thing_type: 'custom.note', initial_values: { 0: { key: 'text_text', value: is_typed } } },
      ]),
    ],
  },
);
const binding = { auto_binding: true, binding_fields: { 0: 'text_text' } };
const everyone = { permissions: { view_all: true, search_for: true, ...binding } };
const user_types = {
  note: {
    display: 'Note',
    fields: { text_text: { display: 'text', value: 'text' } },
    privacy_role: { everyone },
  },
};

// Each test starts with this one note on the server. The function open relies on it: it returns
// once 'apples' is part of some text in the list.
test.beforeEach(({ server }) => {
  server.write([{ id: 'apples', type: 'custom.note', changes: { text_text: 'apples' } }]);
});

/** As somebody does who closes the app first, if it runs. */
async function open(page: Page, server: RunningServer): Promise<void> {
  // The device's store is written a moment later.
  await page.waitForTimeout(300);
  // An init script runs before the page's own scripts, at each load, so the answer is there when
  // the app starts. Opening again adds the script once more, which only sets the same value.
  await page.addInitScript('globalThis.device_answers = { works_offline: () => true }');
  await open_app(page, server, { views: [notes], user_types });
  await expect.poll(() => shown(page)).toContain('apples');
}

/**
 * Returns when the note is on the screen, which also happens without a connection. Whether the
 * server has it is a question for kept.
 */
async function save(page: Page, text: string): Promise<void> {
  await page.getByPlaceholder('New note').fill(text);
  await page.getByText('Save').click();
  await expect.poll(() => shown(page)).toContain(text);
}

/** The texts of the notes, each in a field of its own. */
const shown = (page: Page): Promise<string[]> =>
  page
    .locator('input:not([placeholder="New note"])')
    .evaluateAll((inputs) => inputs.map((input) => (input as HTMLInputElement).value));

const kept = (page: Page) =>
  page.evaluate(
    () => Object.keys(localStorage).filter((key) => key.includes('unsaved_change_')).length,
  );

test('what is saved without a connection is there when the app was closed, and then reaches the server in its order', async ({
  page,
  browser,
  baseURL,
  server,
}) => {
  // A page made by the browser itself has a context of its own, so it shares neither the store nor
  // the cut connection of the first one.
  const other = await browser.newPage({ baseURL });
  await open(other, server);
  await open(page, server);
  const runs = new Set<string | undefined>();
  // The listener stays with the page when it opens the app again, so the set gathers the names
  // from before and after the restart, those of aborted attempts included.
  page.on('request', (request) => {
    if (request.url().endsWith('/workflow/start')) runs.add(request.headers()['x-kestro-pl']);
  });
  await page.route(SERVER, (route) => route.abort());
  await save(page, 'milk');
  await save(page, 'bread');
  const milk = page.locator('input').last();
  await milk.fill('oat milk');
  await milk.blur();
  // Two new notes and one edit make three. The edit waits as a change of its own, though it
  // concerns a note that is itself unsent.
  await expect.poll(() => kept(page)).toBe(3);

  await open(page, server);
  await expect.poll(() => shown(page)).toEqual(['apples', 'bread', 'oat milk']);
  // The other page is connected and still sees only 'apples', so the rest of the list above came
  // from the device.
  expect(await shown(other)).toEqual(['apples']);
  await page.unroute(SERVER);
  // That 'oat milk' arrives shows the order: the edit needs the note that an earlier change makes.
  await expect.poll(() => shown(other)).toEqual(['apples', 'bread', 'oat milk']);
  await expect.poll(() => kept(page)).toBe(0);
  expect(await shown(page)).toEqual(['apples', 'bread', 'oat milk']);
  // By its name the server knows whose they are.
  expect(runs.size).toBe(1);
});

test('what the server has saved is there, too, when the app starts without a connection', async ({
  page,
  server,
}) => {
  await open(page, server);
  await save(page, 'milk');
  // Only when no change waits is the connection cut. What shows 'milk' after the restart is then
  // what the device kept of the server's data, not an unsent change.
  await expect.poll(() => kept(page)).toBe(0);
  await page.route(SERVER, (route) => route.abort());
  await open(page, server);
  await expect.poll(() => shown(page)).toEqual(['apples', 'milk']);
});

/** Takes all the room that the device has left for the app, under a key that ends so. */
const fill_store = (page: Page, name: string) =>
  page.evaluate((end) => {
    // A kept list lends the beginning of its key, up to res_cache_, and the given end replaces the
    // rest. So a list has to be in the store already; without one the end would be ignored.
    const list = Object.keys(localStorage).find((key) => key.includes('res_cache_')) ?? '';
    const key = list.replace(/res_cache_.*/s, end);
    // Adds ever smaller pieces, from 2 ** 23 characters down to 1, and keeps those that fit; a
    // failed setItem leaves the former value in place. With room for 5 characters, the pieces of 4
    // and 1 fit and those of 8 and 2 don't. After 1 the shift gives 0, which ends the loop.
    for (let size = 2 ** 23, text = ''; size; size >>= 1) {
      try {
        localStorage.setItem(key, text + ' '.repeat(size));
        text += ' '.repeat(size);
      } catch {
        // Half of it may fit.
      }
    }
  }, name);

test('on a full device kept lists make room for what was saved without a connection', async ({
  page,
  server,
}) => {
  await open(page, server);
  // Gives the app time to write its list, from which fill_store takes the key.
  await page.waitForTimeout(300);
  await page.route(SERVER, (route) => route.abort());
  // Under this name the bulk passes for a kept list, which the app may throw out to make room for
  // the change.
  await fill_store(page, 'res_cache_other');
  await save(page, 'milk');
  await expect.poll(() => kept(page)).toBe(1);
  await page.unroute(SERVER);
  await open(page, server);
  await expect.poll(() => shown(page)).toEqual(['apples', 'milk']);
});

test('who may lose what he saves, since the device is full, is told', async ({ page, server }) => {
  await open(page, server);
  await page.waitForTimeout(300);
  await page.route(SERVER, (route) => route.abort());
  // This name is not that of a kept list, so the bulk stays and the new change finds no room.
  await fill_store(page, 'pictures');
  // Until it is closed, nobody can look at the page.
  const told = page.waitForEvent('dialog').then(async (dialog) => {
    await dialog.accept();
    return dialog.message();
  });
  await save(page, 'milk');
  expect(await told).toContain('no room left');
});

test('a new thing can be edited before the server has made it', async ({ page, server }) => {
  const told: string[] = [];
  page.on('dialog', (dialog) => {
    told.push(dialog.message());
    dialog.accept();
  });
  await open(page, server);
  // Both answers are late, so that the edits below are made while the new note is still on its way
  // to the server.
  server.misbehave({ path: '/workflow/start', delay: 700 });
  server.misbehave({ path: '/elasticsearch/modify', delay: 700 });
  await save(page, 'milk');
  const milk = page.locator('input').last();
  for (const text of ['oat milk', 'oat milk, cold']) {
    await milk.fill(text);
    await milk.blur();
  }
  await expect.poll(() => kept(page)).toBe(0);
  await open(page, server);
  await expect.poll(() => shown(page)).toEqual(['apples', 'oat milk, cold']);
  // A dialog would mean that one of the edits was refused or could not be kept.
  expect(told).toEqual([]);
});

test('what the server refuses after a restart is taken back, and the user is told', async ({
  page,
  server,
}) => {
  await open(page, server);
  await page.route(SERVER, (route) => route.abort());
  await save(page, 'milk');
  await expect.poll(() => kept(page)).toBe(1);
  // Opens the app while it is still cut off, so the change that gets refused is one read back from
  // the device, not one that the running page remembers.
  await open(page, server);
  await expect.poll(() => shown(page)).toContain('milk');
  const body = { error_class: 'UserError', message: 'The list is full' };
  server.misbehave({ path: '/workflow/start', status: 400, body });
  // Nothing of the page goes on while its dialog is open, the way to the server included.
  const told = page.waitForEvent('dialog').then(async (dialog) => {
    await dialog.accept();
    return dialog.message();
  });
  // The way opens only now, when both the refusal and the wait for the dialog are in place.
  // Otherwise the change could be saved, or the dialog missed.
  await page.unroute(SERVER);
  expect(await told).toBe('The list is full');
  await expect.poll(() => shown(page)).toEqual(['apples']);
  await expect.poll(() => kept(page)).toBe(0);
});

test('what comes behind a refused change is saved at once', async ({ page, server }) => {
  await open(page, server);
  await page.route(SERVER, (route) => route.abort());
  for (const note of ['milk', 'oats']) await save(page, note);
  await expect.poll(() => kept(page)).toBe(2);
  const body = { error_class: 'UserError', message: 'The list is full' };
  // The refusal meets the first change sent, 'milk'. In the end 'oats' stands on the list, so a
  // refused change neither blocks nor takes along the one behind it.
  server.misbehave({ path: '/workflow/start', status: 400, body });
  page.on('dialog', (dialog) => void dialog.accept());
  await page.unroute(SERVER);
  await expect.poll(() => kept(page), { timeout: 15_000 }).toBe(0);
  await expect.poll(() => shown(page)).toEqual(['apples', 'oats']);
});

/**
 * Without further steps this is the note itself, as to_change needs it; with the step text_text it
 * is the note's text, as on the button.
 */
const shown_note = (...more: Stored[]) => value('ElementParent', {}, ...more);
const first_note = value('Search', { type_to_find: 'custom.note' }, { name: 'first_element' });
const buy = element('Button', 'buy', { text: shown_note({ name: 'text_text' }) });
const my_shift = {
  thing_type: 'custom.note',
  initial_values: { 0: { key: 'text_text', value: 'my shift' } },
};
/**
 * The button carries the text of its note, so tests find it by those words, and a tap turns them
 * into 'bought'. The other button makes a note and signs out in one workflow, so without a
 * connection that note exists only as part of an unsent sign-out.
 */
const basket = view(
  'basket',
  {},
  {
    elements: [
      group(
        'note',
        60,
        { group_type: 'custom.note', data_source: first_note },
        { elements: [buy] },
      ),
      element('Button', 'end', { text: 'End shift' }),
    ],
    workflows: [
      on_tap('end', ['NewThing', my_shift], ['LogOut']),
      on_tap('buy', [
        'ChangeThing',
        { to_change: shown_note(), changes: { 0: { key: 'text_text', value: 'bought' } } },
      ]),
    ],
  },
);

test('who changes what somebody else has deleted meanwhile is told, also after a restart', async ({
  page,
  server,
}) => {
  await page.addInitScript('globalThis.device_answers = { works_offline: () => true }');
  for (const restarts of [false, true]) {
    // The round before has ended with the note deleted, so each round writes it anew.
    server.write([{ id: 'apples', type: 'custom.note', changes: { text_text: 'apples' } }]);
    await open_app(page, server, { views: [basket], user_types });
    await page.getByText('apples').waitFor();
    await page.waitForTimeout(300);
    await page.route(SERVER, (route) => route.abort());
    await page.getByText('apples').click();
    await page.getByText('bought').waitFor();
    // Written straight to the server while the page is cut off, so the page can't learn of it
    // before its own change is sent.
    server.write([{ id: 'apples', type: 'custom.note', changes: null }]);
    // The device's store is written a moment later.
    await page.waitForTimeout(300);
    // In the second round the change has to come back from the device; in the first, the page that
    // made it is still running.
    if (restarts) await page.reload();
    const told = page.waitForEvent('dialog');
    await page.unroute(SERVER);
    const dialog = await told;
    expect(dialog.message()).toContain('no longer there');
    await dialog.accept();
    await page.getByText('bought').waitFor({ state: 'detached' });
  }
});

test('who changes what his unsent sign-out is to make is told that this is not saved', async ({
  page,
  context,
  server,
}) => {
  // Removes the note that each test starts with, so that the basket shows the one made by 'End
  // shift'.
  server.write([{ id: 'apples', type: 'custom.note', changes: null }]);
  await sign_in(context, server);
  await page.addInitScript('globalThis.device_answers = { works_offline: () => true }');
  await open_app(page, server, { views: [basket], user_types });
  await expect.poll(() => page.evaluate('Lib().current_user()._id()')).not.toBe('no_user');
  // Requests still under way from the start would otherwise be cut off by the route below.
  await page.waitForLoadState('networkidle');
  await page.route(SERVER, (route) => route.abort());
  await page.getByText('End shift').click();
  // Changes a note that only the waiting sign-out will make.
  await page.getByText('my shift').click();
  await page.getByText('bought').waitFor();
  const told = page.waitForEvent('dialog');
  await page.unroute(SERVER);
  const dialog = await told;
  expect(dialog.message()).toContain('make it again');
  await dialog.accept();
  // The text falls back from 'bought' to 'my shift': the note was made, but the change to it was
  // not saved.
  await page.getByText('my shift').waitFor();
});

test('what somebody has saved is not sent for another, nor left on the device', async ({
  page,
  context,
  server,
}) => {
  await sign_in(context, server);
  await open(page, server);
  // Until the user's data have come, the question fails.
  await expect(async () => {
    expect(await page.evaluate('Lib().current_user().is_logged_in()')).toBe(true);
  }).toPass();
  await page.route(SERVER, (route) => route.abort());
  await save(page, 'milk');
  await expect.poll(() => kept(page)).toBe(1);

  // The session comes as name=value. Its cookie makes somebody else the user, while the device's
  // store stays as the first one left it.
  const [name = '', value = ''] = server.session('1700000000010x000000000000000002').split('=');
  await context.addCookies([{ name, value, url: server.url }]);
  page.on('dialog', (dialog) => dialog.accept());
  await open(page, server);
  await page.unroute(SERVER);
  // The count falls to 0 and yet 'milk' does not appear in the list: the change was dropped, not
  // sent for the second user.
  await expect.poll(() => kept(page)).toBe(0);
  await expect.poll(() => shown(page)).toEqual(['apples']);
});

test('who taps "Sign out" without a connection and goes on loses nothing when he closes the app', async ({
  page,
  context,
  server,
}) => {
  await sign_in(context, server);
  await open(page, server);
  await expect.poll(() => page.evaluate('Lib().current_user()._id()')).not.toBe('no_user');
  await page.route(SERVER, (route) => route.abort());
  await page.getByText('Sign out').click();
  await save(page, 'milk');
  await save(page, 'oats');
  // The sign-out waits as well, so with the two notes there are three.
  await expect.poll(() => kept(page)).toBe(3);
  await open(page, server);
  await page.unroute(SERVER);
  await expect.poll(() => kept(page)).toBe(0);
  // The sign-out still takes effect in the end, and the notes saved after it are not lost with it.
  await expect.poll(() => page.evaluate('Lib().current_user()._id()')).toBe('no_user');
  await expect.poll(() => shown(page)).toEqual(['apples', 'milk', 'oats']);
});

test('half a sentence in a bound field is there when the system has ended the app', async ({
  page,
  server,
}) => {
  await open(page, server);
  // The field is not left after this, so no blur tells the app that the text is finished.
  await page.locator('input').last().fill('apples and');
  await page.evaluate(() => {
    // A property on the document itself hides the one that it inherits, so the app reads 'hidden'
    // although the page stays in view. The event has to follow, since the app would not notice the
    // new value by itself.
    Object.defineProperty(document, 'visibilityState', { value: 'hidden', configurable: true });
    document.dispatchEvent(new Event('visibilitychange'));
  });
  await page.waitForTimeout(50);
  await page.goto('about:blank');
  await page.goto('/');
  await expect.poll(() => shown(page)).toEqual(['apples and']);
});

test('a web page asks before it closes on what the server has not saved', async ({
  page,
  server,
}) => {
  const add = on_tap('add', ['NewThing', { thing_type: 'custom.note', initial_values: {} }]);
  const index = web_page('index', {}, { elements: [group('add', 90)], workflows: [add] });
  await open_page(page, server, { pages: [index], user_types });
  server.misbehave({ path: '/workflow/start', delay: 3000 });
  // Browsers ask before closing only if the user has done something on the page; this click counts
  // as that.
  await page.locator('.add').click();
  // Half a second is enough for the request to leave, and far less than the 3 seconds that its
  // answer takes.
  await page.waitForTimeout(500);
  const asked = page.waitForEvent('dialog');
  // By default close skips the page's beforeunload handlers. With this option it runs them and
  // does not wait for the page to be gone, so the dialog can be answered below.
  await page.close({ runBeforeUnload: true });
  const dialog = await asked;
  expect(dialog.type()).toBe('beforeunload');
  await dialog.accept();
});
