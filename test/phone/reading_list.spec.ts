/*
 * Gives readers phones of their own and follows their books through lost connections, a forgotten
 * password, a reminder and a small screen. phone_of opens a signed-in page in a separate browser
 * context and gathers its errors in a list shared by the tests, which the first test empties and
 * then checks. Replies are slowed with misbehave before the tap that meets them, so that there is
 * time to act in between. Most tests use the server they are given; the one about the reminder
 * starts its own, one after another, on the same store file.
 */
import type { Browser, Page } from '@playwright/test';
import { open_store } from '../../example/server/data/store.ts';
import { example_reader, first_things } from '../../example/server/first_things.ts';
import { type RunningServer, startServer } from '../../example/server/server.ts';
import type { Appointment } from '../../example/server/workflows/appointments.ts';
import { expect, see_view, seen, sign_in, test } from '../fixtures.ts';
import { read } from '../page_data.ts';

const ida = '1700000000010x000000000000000001';
const jonas = '1700000000010x000000000000000002';

/** What goes wrong on a phone, as it tells its owner and the server. */
const told: string[] = [];

/**
 * The context keeps cookies and storage apart from those of other phones, so two readers can use
 * one browser. The session comes as "name=value", and the split expects no further equals sign in
 * the value. The listeners are set before the page loads, so errors at the start count too. The
 * promise resolves when Home is shown.
 */
async function phone_of(browser: Browser, server: RunningServer, reader: string): Promise<Page> {
  const context = await browser.newContext({ baseURL: server.url });
  const [name = '', value = ''] = server.session(reader).split('=');
  await context.addCookies([{ name, value, url: server.url }]);
  const page = await context.newPage();
  page.on('request', (request) => {
    const { level, message } = request.url().endsWith('client_log') ? request.postDataJSON() : {};
    if (level === 'error') told.push(message);
  });
  // Exceptions that nothing in the page catches land here; errors that the app itself reports come
  // through client_log above.
  page.on('pageerror', (error) => told.push(error.message));
  await page.goto('/');
  await see_view(page, 'Home');
  return page;
}

const open_list = async (page: Page) => {
  await page.getByRole('tab', { name: 'My list' }).click();
  await see_view(page, 'My list');
};

/**
 * Ends with the tap and waits for no view, so that the caller can act before the reply: one waits
 * for the list, another reloads the app.
 */
async function add(page: Page, title: string): Promise<void> {
  await page.getByRole('button', { name: 'Add', exact: true }).click();
  await see_view(page, 'Add a book');
  await page.getByPlaceholder('What is it called?').fill(title);
  await seen(page, 'Tales').click();
  await page.getByText('Add to my list').click();
}

/** Title and state of the reader's books, in the order of their titles. */
const books_of = (page: Page, reader: string) =>
  read(
    page,
    `db.find('custom.book', [
      { key: 'Created By', constraint_type: 'equals', value: db.get('${reader}') },
    ], [{ sort_field: 'title_text' }]).all().map((book) =>
      [book.child('title_text').get(), book.child('state_option_state').get()])`,
  );

test('two readers keep their lists, whatever happens to the connection', async ({
  browser,
  server,
}) => {
  // Emptied in place, as phones opened by another test in the same process write to the same list.
  told.length = 0;
  const [hers, his] = [
    await phone_of(browser, server, ida),
    await phone_of(browser, server, jonas),
  ];

  await open_list(hers);
  await add(hers, 'Evelina');
  await see_view(hers, 'My list');
  await expect(seen(hers, 'Evelina')).toBeVisible();
  // The newest of all books.
  await expect(seen(his, 'Tales, from Ida')).toBeVisible();
  // His phone has neither been touched nor reloaded since she added the book, so it has to hear of
  // it from the server.
  await expect(seen(his, 'Evelina')).toBeVisible();

  // In a tunnel she finishes a book.
  await seen(hers, 'Treasure Island').click();
  await see_view(hers, 'Book');
  await hers.context().setOffline(true);
  await hers.getByText('I’ve finished it').click();
  await seen(hers, 'Back').click();
  await see_view(hers, 'My list');
  await expect(seen(hers, 'No connection. Your list as last seen.')).toBeVisible();
  await hers.context().setOffline(false);
  await expect(seen(hers, 'No connection. Your list as last seen.')).toBeHidden();

  // He closes the app between the tap and the reply.
  await open_list(his);
  server.misbehave({ path: '/workflow/start', delay: 1500 });
  // The wait is set up before the tap, or the request could pass unnoticed. Awaiting it before the
  // reload makes sure that the request has left the phone, while the delay keeps its reply away.
  const asked = his.waitForRequest('**/workflow/start');
  await add(his, 'Camilla');
  await asked;
  // The reload drops the page's memory while the reply is pending. The lists below must still hold
  // Camilla, and once: a second copy would fail the comparison.
  await his.reload();
  await see_view(his, 'Home');

  // Reads both lists through one phone, hers first and his second; Promise.all keeps that order
  // whichever answer comes first.
  const lists = async (page: Page) =>
    (await Promise.all([books_of(page, ida), books_of(page, jonas)])) as string[][][];
  await expect
    .poll(async () => {
      const all = (await lists(hers)).flat();
      // Drops the other books of both lists. Flattening puts his after hers, so Camilla comes last
      // though its title sorts first.
      return all.filter(([title = '']) => /Camilla|Evelina|Treasure/.test(title));
    })
    .toEqual([
      ['Evelina', 'to_read'],
      ['Treasure Island', 'was_read'],
      ['Camilla', 'to_read'],
    ]);
  // Her lists are read once, as they have just been found settled, and his are polled until they
  // agree.
  await expect.poll(async () => lists(his)).toEqual(await lists(hers));
  expect(told).toEqual([]);
});

test('who forgot the password gets a link by mail, and chooses another one', async ({
  page,
  server,
}) => {
  // Stops before the last tap, so the caller can choose between a forgotten password and signing
  // in. An empty password leaves its field untouched.
  const sign_in_with = async (password: string) => {
    await page.getByRole('tab', { name: 'You' }).click();
    await page.getByRole('button', { name: 'Sign in' }).click();
    await see_view(page, 'Sign in');
    await page.getByPlaceholder('you@example.com').fill(example_reader.email);
    if (password) await page.getByPlaceholder('Your password').fill(password);
  };
  await page.goto('/');
  await see_view(page, 'Home');
  await sign_in_with('');
  await page.getByText('Forgot password').click();
  await expect(page.getByText('a link for a new password is on its way')).toBeVisible();
  await expect.poll(() => server.mails).toHaveLength(1);

  // Takes the first address in the mail, up to the next space or line end. Without one the link is
  // empty, and the wait for "New password" fails.
  const [link = ''] = /http\S+/.exec(server.mails[0]?.body ?? '') ?? [];
  await page.goto(link);
  await see_view(page, 'New password');
  await page.getByPlaceholder('Your new password').fill('a better book');
  await page.getByRole('button', { name: 'Save' }).click();
  await see_view(page, 'My list');
  // Ends the session, so that the reader must prove the new password by signing in.
  await page.context().clearCookies();
  // As a phone does that starts the app anew: by the link that once opened it.
  await page.goto(link);
  // The used link now leads to Home and not to the view for a new password.
  await see_view(page, 'Home');
  await sign_in_with('a better book');
  // The button that led to this view may carry the same name, so the last one in the document is
  // taken.
  await page.getByRole('button', { name: 'Sign in' }).last().click();
  await see_view(page, 'You');
  await expect(page.getByText('You like Mystery best.')).toBeVisible();
});

test('who stays on a page for two weeks is reminded of the book, once', async ({ browser }) => {
  // The things live in a file that outlasts a server, so the next one started on it finds the
  // appointments of the one before. The path lies in this test's own output folder.
  const store = test.info().outputPath('things.sqlite');
  let server = await startServer({ store });
  const page = await phone_of(browser, server, ida);
  await open_list(page);
  await seen(page, 'Treasure Island').click();
  await see_view(page, 'Book');
  // Two page numbers in a row show that the later one replaces the reminder of the earlier, as a
  // single appointment is expected afterwards. The book has 292 pages, so 190 gives "102 left" and
  // 200 gives "92 left".
  for (const number of [190, 200]) {
    // Set up before the field loses its focus, so a quick reply is not missed. It is awaited at
    // the end of the round, so the server has answered for one page number before the next is
    // typed or the phone closes.
    const answered = page.waitForResponse('**/workflow/start');
    await page.getByPlaceholder('0').fill(String(number));
    await page.getByPlaceholder('0').blur();
    await expect(seen(page, `${292 - number} left`)).toBeVisible();
    await answered;
  }
  await page.context().close();
  await server.close();

  /** Of a server that is not there meanwhile. */
  function appointments(change = (one: Appointment) => one): Appointment[] {
    const opened = open_store(store);
    const kept = opened.kept<Appointment>('appointment');
    // Each appointment is written back through the given change; by default it stays as it was.
    // The list is read again below, so the caller gets the changed ones.
    for (const [id, one] of kept.under('')) kept.put(id, change(one));
    const found = kept.under('').map(([, one]) => one);
    // The store is closed before returning, so that the next server can open the file.
    opened.close();
    return found;
  }
  const [reminder, ...others] = appointments();
  expect(others).toEqual([]);
  // Both times are in milliseconds, and the divisor is the length of a day. One decimal of
  // precision allows a difference of up to 0.05 days, or 72 minutes. With no reminder the result
  // is far below zero and fails.
  const days = ((reminder?.due ?? 0) - Date.now()) / (24 * 60 * 60_000);
  expect(days).toBeCloseTo(14, 1);
  // Makes the reminder due now, in place of waiting two weeks; the server started next has to find
  // it in the store.
  appointments((one) => ({ ...one, due: Date.now() }));
  server = await startServer({ store });
  const mail = {
    to: example_reader.email,
    subject: 'Still reading Treasure Island?',
    body: 'For two weeks you have been on page 200. 92 pages are left.',
  };
  // Compared with an array, toMatchObject also wants the same length, so a second mail would fail.
  // Further fields of the mail are ignored.
  await expect.poll(() => server.mails).toMatchObject([mail]);
  // Whatever it had left to do when it ended, it does now.
  await server.close();
  server = await startServer({ store });
  // The list is empty at the start, so a poll would pass at once. The pause gives a repeated mail
  // time to appear.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(server.mails).toEqual([]);
  await server.close();
  expect(appointments()).toEqual([]);
});

test('a phone that names the book of somebody else changes nothing of it, and reads no notes', async ({
  browser,
  server,
}) => {
  const hers = await phone_of(browser, server, ida);
  const id_of = (title: string) =>
    first_things.find(({ changes }) => changes?.title_text === title)?.id ?? '';
  // Both titles must be among the first things. A missing one gives an empty id, and the pattern
  // made from these ids would then match at every position of a request.
  const own = [id_of('Treasure Island'), id_of('The Moonstone')];
  const foreign = id_of('Walden');
  server.write([{ id: foreign, type: 'custom.book', changes: { notes_text: 'A pond of my own' } }]);
  // Her app works on her own books as usual; on the way out their ids are exchanged for Walden's.
  // The server thus gets a request of her session that names his book. A request without a body
  // goes on unchanged.
  await hers.route('**/workflow/start', (route) =>
    route.continue({
      postData: route
        .request()
        .postData()
        ?.replace(new RegExp(own.join('|'), 'g'), foreign),
    }),
  );
  // Waits for the server's reply to the act, so the final checks look at a book that the server
  // has already been asked to change.
  const claim = async (act: () => Promise<void>) => {
    const answered = hers.waitForResponse('**/workflow/start');
    await act();
    await answered;
  };

  await open_list(hers);
  const row = seen(hers, 'The Moonstone');
  // The swipe is tried again until the row is hidden, as a gesture that starts while the list
  // still moves may not count.
  await claim(() =>
    expect(async () => {
      const { x = 0, y = 0 } = (await row.boundingBox({ timeout: 1000 })) ?? {};
      // From 200 pixels inside the row to 100 left of it makes a pull of 300 pixels, in 12 steps
      // so that the app sees a moving finger and not a jump.
      await hers.mouse.move(x + 200, y + 5);
      await hers.mouse.down();
      await hers.mouse.move(x - 100, y + 5, { steps: 12 });
      // A finger that rests has no speed.
      await hers.waitForTimeout(200);
      await hers.mouse.up();
      await expect(row).toBeHidden({ timeout: 2000 });
    }).toPass(),
  );
  await seen(hers, 'Treasure Island').click();
  await see_view(hers, 'Book');
  await seen(hers, 'Edit').click();
  await see_view(hers, 'Add a book');
  await hers.getByPlaceholder('What is it called?').fill('Mine');
  await claim(() => seen(hers, 'Save').click());
  await see_view(hers, 'Book');
  await claim(() => seen(hers, 'I’ve finished it').click());
  await seen(hers, 'Back').click();
  await see_view(hers, 'My list');

  const his = await phone_of(browser, server, jonas);
  const walden = (page: Page) =>
    read(
      page,
      `['title_text', 'state_option_state', 'notes_text'].map((field) => db.get('${foreign}').child(field).get())`,
    );
  // Had one of the three requests worked, the book would be gone, be called "Mine" or be
  // "was_read". He still reads his own note, which shows that it is stored.
  await expect.poll(() => walden(his)).toEqual(['Walden', 'to_read', 'A pond of my own']);
  // She may see the title and the state of his book, but gets null for the notes.
  await expect.poll(() => walden(hers)).toEqual(['Walden', 'to_read', null]);
});

test.describe('on a small phone', () => {
  test.use({ viewport: { width: 320, height: 568 } });

  test('signing in says what it does, and that it needs a connection', async ({
    page,
    server,
    context,
  }) => {
    await page.goto('/');
    await see_view(page, 'Home');
    await seen(page, 'You').click();
    await seen(page, 'Sign in').click();
    await see_view(page, 'Sign in');
    const fill = async () => {
      await page.getByPlaceholder('you@example.com').fill(example_reader.email);
      await page.getByPlaceholder('Your password').fill(example_reader.password);
    };
    await fill();
    await seen(page, 'Forgot password').click();
    // With a ratio of 1 the whole message must be on the small screen, not just its upper edge.
    await expect(page.getByText(/If we know this address/)).toBeInViewport({ ratio: 1 });

    // Listening starts here, so the request for a forgotten password above does not count.
    const asked: string[] = [];
    page.on('request', (request) => void asked.push(new URL(request.url()).pathname));
    await context.setOffline(true);
    await seen(page, 'Sign in').click();
    await expect(page.getByText('No connection. Signing in needs one.')).toBeInViewport();
    await seen(page, 'Not now').click();
    await see_view(page, 'You');
    await context.setOffline(false);
    await expect(seen(page, 'You are here as a visitor.')).toBeVisible();
    // Checked once the connection is back, so an attempt that had been kept for later could show
    // up as well.
    expect(asked).not.toContain('/workflow/start');

    await seen(page, 'Sign in').click();
    await see_view(page, 'Sign in');
    await fill();
    // The delay keeps the sign-in under way long enough to see its message, close the view and
    // still find a visitor.
    server.misbehave({ path: '/workflow/start', delay: 1500 });
    await seen(page, 'Sign in').click();
    await expect(seen(page, 'Signing in…')).toBeInViewport({ ratio: 1 });
    // It goes on when the reader leaves, who then sees that he is signed in.
    await expect(page.getByText('Not now')).toHaveCount(0);
    await seen(page, 'Close').click();
    await see_view(page, 'You');
    await expect(seen(page, 'You are here as a visitor.')).toBeVisible();
    // Nothing is tapped after closing, so the name appears because the reply arrived after the
    // view was left.
    await expect(seen(page, 'Ida')).toBeVisible();
  });

  test('a book that is saved before its picture has arrived gets it, and one that is gone says so', async ({
    page,
    server,
    context,
  }) => {
    await sign_in(context, server);
    await page.goto('/');
    await see_view(page, 'Home');
    await open_list(page);
    await seen(page, 'Treasure Island').click();
    await see_view(page, 'Book');
    // A height below 30 pixels means that the text has not wrapped onto a second line. Without a
    // box the height is undefined, and the check fails.
    const left = await seen(page, '111 left').boundingBox();
    expect(left?.height).toBeLessThan(2 * 15);
    await seen(page, 'Back').click();
    await see_view(page, 'My list');

    await seen(page, 'Add').click();
    await see_view(page, 'Add a book');
    // The brackets and the ampersand must come back as typed: the list is searched for the same
    // text below.
    await page.getByPlaceholder('What is it called?').fill('Evelina [b]& friends[/b]');
    // Holds the upload back, so that the book is saved while its picture is still on the way.
    server.misbehave({ path: '/storage', delay: 1500 });
    // The wait must begin before the tap that opens the chooser, and is awaited after it.
    const chooser = page.waitForEvent('filechooser');
    await seen(page, 'Use a picture').click();
    const picture = { name: 'jacket.png', mimeType: 'image/png', buffer: Buffer.from('pixel') };
    await (await chooser).setFiles([picture]);
    await seen(page, 'Add to my list').click();
    await expect(seen(page, 'Waiting for the picture…')).toBeVisible();
    await see_view(page, 'My list');
    await seen(page, 'Evelina [b]& friends[/b]').click();
    await see_view(page, 'Book');
    // The start of an expression for the page: the book that the open view was given. It serves
    // for the picture and for the id.
    const shown = "Lib().native_bridge.currentView.state('param_book')";
    await expect
      .poll(() => read(page, `${shown}.child('cover_image').get()`))
      .toContain('jacket.png');

    const id = (await page.evaluate(`${shown}._id()`)) as string;
    // Changes of null remove the thing while the view still shows it.
    server.write([{ id, type: 'custom.book', changes: null }]);
    await expect(seen(page, 'This book is gone')).toBeVisible();
    await expect(seen(page, 'Notes')).toBeHidden();
  });
});
