/** Users of different rights have phones and web pages open at once, while their rights change. */
import type { Browser, Page } from '@playwright/test';
import { is_creator } from '../../example/app/data.ts';
import { its } from '../../example/app/parts/basics.ts';
import { on_tap, type Stored, text, value } from '../../example/app/stored_forms.ts';
import { reference } from '../../example/server/references.ts';
import type { RunningServer } from '../../example/server/server.ts';
import { expect, test } from '../fixtures.ts';
import { host_gives } from '../start.ts';
import { element, open_app, serve, view, web_address, web_page } from '../views.ts';

const field = (display: string, value: string) => ({ display, value });
/**
 * Builds the path of a condition from field names and ends it with a test for the current user.
 * For the three names used below it reads: the job's project, its team, the team's members,
 * contains the user.
 */
const this_job = (...fields: string[]) => [
  ...fields.map((name) => ({ name })),
  { name: 'contains', args: value('CurrentUser') },
];

/** The members of a project's team see its jobs, and not what these cost. */
const user_types = {
  user: { fields: {}, privacy_role: {} },
  team: { fields: { members_list_user: field('members', 'list.user') }, privacy_role: {} },
  project: { fields: { team_custom_team: field('team', 'custom.team') }, privacy_role: {} },
  job: {
    fields: {
      title_text: field('title', 'text'),
      price_number: field('price', 'number'),
      project_custom_project: field('project', 'custom.project'),
    },
    privacy_role: {
      everyone: { permissions: {} },
      member: {
        condition: value(
          'InjectedValue',
          {},
          ...this_job('project_custom_project', 'team_custom_team', 'members_list_user'),
        ),
        permissions: { search_for: true, view_fields: { 0: 'title_text' } },
      },
    },
  },
};

/**
 * The bare search gives the list of jobs, and a message of count gives their number, so both
 * depend on the same rights.
 */
const jobs = (...messages: Stored[]) =>
  value('Search', { type_to_find: 'custom.job' }, ...messages);
const shown_jobs = { group_type: 'custom.job', data_source: jobs(), order: 2, fit_height: true };
/**
 * The price is not among the fields a member may view, so its place stays empty and the line reads
 * "The roof costs .", which the test looks for.
 */
const line = element('Text', 'line', {
  text: text(its('title_text'), ' costs ', its('price_number'), '.'),
  fit_height: true,
});
/**
 * The phone's list wraps the line in an item; the web page's repeating group holds the same line
 * directly.
 */
const row = element(
  'ShortListItem',
  'row',
  { container_layout: 'column', group_type: 'custom.job', fit_height: true },
  { elements: [line] },
);
const count = element('Text', 'count', { text: text('Jobs: ', jobs({ name: 'count' })), order: 1 });
const app = {
  views: [
    view(
      'home',
      { view_type: 'scrollable' },
      { elements: [count, element('ShortList', 'jobs', shown_jobs, { elements: [row] })] },
    ),
  ],
  pages: [
    web_page(
      'index',
      {},
      { elements: [count, element('RepeatingGroup', 'jobs', shown_jobs, { elements: [line] })] },
    ),
  ],
  user_types,
};

/** On a phone, and on a web page. */
async function open_both(browser: Browser, server: RunningServer, user: string): Promise<Page[]> {
  // Both pages get the same app from one call, and both must have it before they load. The phone
  // is given it as its bundled data, the web page as a global.
  const app_data = serve(server, app);
  const context = await browser.newContext();
  const [name = '', cookie = ''] = server.session(user).split('=');
  const site = web_address(server, 'small-app');
  // The two addresses have different hosts, and a cookie belongs to one host, so the session is
  // set for both.
  await context.addCookies([server.url, site].map((url) => ({ name, value: cookie, url })));
  const [phone, page] = [await context.newPage(), await context.newPage()];
  await host_gives(phone, { originallyBundledAppData: app_data });
  // The script runs in the page and cannot see this scope, so the app data is passed as an
  // argument.
  await page.addInitScript((app_data) => {
    globalThis.example_page_properties = { app_data };
  }, app_data);
  await Promise.all([phone.goto(server.url), page.goto(`${site}/index`)]);
  // The order matters: the test picks the web page by index 1.
  return [phone, page];
}

test('who leaves a team or joins it sees so at once, though nobody has touched the jobs', async ({
  browser,
  server,
}) => {
  // Writes the whole list, so whoever is not named leaves the team: after members('cleo') Carl is
  // out.
  const members = (...ids: string[]) =>
    server.write([
      { id: 'team', type: 'custom.team', changes: { members_list_user: ids.map(reference) } },
    ]);
  members('carl');
  const job = { project_custom_project: reference('project'), price_number: 300 };
  server.write([
    ...['carl', 'cleo'].map((id) => ({ id, type: 'user', changes: { user_signed_up: true } })),
    { id: 'project', type: 'custom.project', changes: { team_custom_team: reference('team') } },
    { id: 'job', type: 'custom.job', changes: { ...job, title_text: 'The roof' } },
  ]);
  const [carls, cleos] = [
    await open_both(browser, server, 'carl'),
    await open_both(browser, server, 'cleo'),
  ];
  // There is one job, so the number is 1 for a member and 0 for others, and serves for the counter
  // as well as for the lines. The counter is awaited first, since a page that has drawn nothing
  // would also have no lines.
  const see = async (pages: Page[], number: number) => {
    for (const page of pages) {
      await expect(page.getByText(`Jobs: ${number}`)).toBeVisible({ timeout: 10_000 });
      await expect(page.getByText('The roof costs .')).toHaveCount(number);
    }
  };
  await see(carls, 1);
  await see(cleos, 0);
  // A page follows its visitor's rights once it is drawn.
  await carls[1]?.waitForTimeout(1500);
  // The team alone is written. The job has to appear and vanish because its condition leads
  // through the project to this team.
  members('cleo');
  await see(carls, 0);
  await see(cleos, 1);
  members('carl', 'cleo');
  await see([...carls, ...cleos], 1);
  // The author thinks better of it. A web page keeps its version until its visitor takes the new one.
  const { job: jobs_type, ...others } = user_types;
  // Without the member role everyone is left with no permissions, so members lose the job too.
  const closed = { ...jobs_type, privacy_role: { everyone: { permissions: {} } } };
  serve(server, { ...app, user_types: { ...others, job: closed } });
  // The test does not reload the web pages. The phones are not looked at here.
  await see([carls[1] as Page, cleos[1] as Page], 0);
});

test('what a visitor has put into his basket is his, and stays so when he signs up', async ({
  page,
  server,
}) => {
  const everyone = { permissions: {} };
  // The creator of an order may find and read it; everybody else has no permission at all.
  const buyer = { condition: is_creator, permissions: { view_all: true, search_for: true } };
  const order = { fields: { what_text: field('what', 'text') }, privacy_role: { everyone, buyer } };
  const orders = value('Search', { type_to_find: 'custom.order' }, { name: 'what_text' });
  const initial_values = { 0: { key: 'what_text', value: 'Two chairs' } };
  const is_signed_up = value('CurrentUser', {}, { name: 'logged_in' });
  // The first argument names the element that is tapped, so these names must equal the labels that
  // name the buttons below.
  const workflows = [
    on_tap('Order', ['NewThing', { thing_type: 'custom.order', initial_values }]),
    on_tap('Sign up', ['SignUp', { email: 'ann@example.com', password: 'correct horse' }]),
  ];
  const elements = [
    element('Text', 'basket', { text: text('Basket: ', orders), order: 1 }),
    element('Text', 'user', { text: text('Signed up: ', is_signed_up), order: 1 }),
    ...['Order', 'Sign up'].map((label) => element('Button', label, { text: label, order: 2 })),
  ];
  const shop = view('shop', { view_type: 'scrollable' }, { elements, workflows });
  await open_app(page, server, { views: [shop], user_types: { user: { fields: {} }, order } });
  const basket = page.getByText('Basket: Two chairs');
  await page.getByText('Order', { exact: true }).click();
  await expect(basket).toBeVisible();
  // Nobody has signed in, so the visitor is known by his cookie alone. Reloading before it is
  // there could bring him back as somebody new, with an empty basket.
  await expect.poll(async () => (await page.context().cookies()).length).toBe(1);
  await page.reload();
  await expect(basket).toBeVisible();
  await page.getByText('Sign up', { exact: true }).click();
  // Awaited before the basket is looked at again, so that the last check speaks of the signed-up
  // user.
  await expect(page.getByText('Signed up: yes')).toBeVisible();
  await expect(basket).toBeVisible();
});
