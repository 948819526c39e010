/*
 * Checks that placements of one reusable element don't mix up their state, their parameters or
 * their sheets. The first two tests use the example page, and the second also needs its server,
 * which has to store what a workflow did. The last one builds its own app, in which one button
 * opens the sheets of two placements.
 */
import { on_tap, type Stored, text, value } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { element, open_app, reusable, view } from '../views.ts';

test('a reusable element is placed twice, and each placement unfolds by itself', async ({
  page,
}) => {
  await page.goto('/elements/CustomElement');
  const [first, second] = [
    page.getByText('Emma wishes for a book'),
    page.getByText('Bread, butter, paper'),
  ];
  await expect(page.getByText('Shopping')).toBeVisible();
  // Hidden also holds for what is not there yet, so the line above first waits for the page.
  await expect(first.or(second)).toBeHidden();
  await page.getByText('Birthday').click();
  await expect(first).toBeVisible();
  await expect(second).toBeHidden();
  await page.getByRole('button', { name: 'Unfold the second' }).click();
  await expect(second).toBeVisible();
});

test('the server reads the parameters of the placement on which a workflow began', async ({
  page,
  browser,
  baseURL,
}) => {
  await page.goto('/elements/CustomElement');
  // The wait begins before the click, since a quick answer would otherwise be missed.
  const reply = page.waitForResponse('**/workflow/start');
  await page.getByRole('button', { name: 'Keep as a book' }).last().click();
  expect((await reply).ok()).toBe(true);
  // A page from `browser.newPage` has a context of its own and shares no storage with the first,
  // so what it shows can't come from there.
  const other = await browser.newPage({ baseURL });
  await other.goto('/');
  await expect(other.getByText('Shopping')).toBeVisible();
  await other.close();
});

test('each placement has a sheet of its own, and both may be open', async ({ page, server }) => {
  const name = value('GetElement', { element_id: 'card' }, { name: 'param_name' });
  const card = reusable(
    'card',
    { parameters: { 0: { param_id: 'name', param_name: 'name', editor_type: 'DynamicValue' } } },
    {
      elements: [
        element(
          'Sheet',
          'sheet',
          { container_layout: 'column', default_snap_layout: 'fit_content' },
          { elements: [element('Button', 'close', { text: text('Close ', name) })] },
        ),
      ],
      workflows: [
        on_tap('close', ['HideElement', { element_id: 'sheet' }]),
        {
          id: 'opens',
          type: 'CustomEvent',
          properties: { event_name: 'Open' },
          actions: { 0: { id: 'shows', type: 'ShowElement', properties: { element_id: 'sheet' } } },
        },
      ],
    },
  );
  // The parameter is the id of the placement itself, so the buttons read `Close one` and `Close
  // two`.
  const placed = (id: string) =>
    element('CustomElement', id, { custom_id: 'card', param_name: id });
  const opens = (element_id: string): [string, Stored] => [
    'TriggerCustomEventFromReusable',
    { element_id, custom_event: 'opens' },
  ];
  const home = view(
    'home',
    {},
    {
      elements: [placed('one'), placed('two'), element('Button', 'both', { text: 'Open both' })],
      workflows: [on_tap('both', opens('one'), opens('two'))],
    },
  );
  await open_app(page, server, { views: [home], element_definitions: [card] });
  await page.getByText('Open both').click();
  const [one, two] = [page.getByText('Close one'), page.getByText('Close two')];
  await expect(one).toHaveCount(1);
  // Both sheets have the id `sheet`. If hiding went by that id alone, `Close one` could be gone
  // too, and the click on it below would fail.
  await two.click();
  await expect(two).toHaveCount(0);
  await one.click();
  await expect(one).toHaveCount(0);
});
