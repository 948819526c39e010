/** What a web page tells those who can't see it. */
import { on_tap, value } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { element, open_page, web_page } from '../views.ts';

const fits = { fit_height: true, min_height_css: '0px' };
/**
 * The id is also the text, unless the properties bring their own: `text('name', { text: item })`
 * shows the row's item instead.
 */
const text = (id: string, properties = {}) =>
  element('Text', id, { text: id, ...fits, ...properties });
const column = (id: string, axis_index: number) =>
  element('TableMainAxis', id, { axis_index, min_width_css: '100px' });
/**
 * The cell's id comes from its content, 'Drink' giving 'Drink_cell', so contents in one table need
 * different ids.
 */
const cell = (column_id: string, content: ReturnType<typeof element>) =>
  element(
    'TableCell',
    `${content.id}_cell`,
    { cell_main_axis_id: column_id, container_layout: 'row' },
    { elements: [content] },
  );

test('a table has rows, and names its columns', async ({ page, server }) => {
  const item = value('ElementAncestor', { ancestor_type: 'TableCrossAxis', fetch_data: true });
  // Split at the comma this gives two items, 'tea' and 'coffee'.
  const drinks = { arbitrary_text: 'tea,coffee' };
  // Columns and rows are both axes and are numbered separately: columns 0 and 1, rows 0 to 2. Only
  // the middle row repeats, once per item, so the table ends up with 1 + 2 + 1 = 4 rows.
  const axes = [
    column('drink', 0),
    column('cups', 1),
    element(
      'TableCrossAxis',
      'head',
      { axis_index: 0, ...fits },
      { elements: [cell('drink', text('Drink')), cell('cups', text('Cups'))] },
    ),
    element(
      'TableCrossAxis',
      'rows',
      { axis_index: 1, cross_axis_repeat: true, ...fits },
      {
        elements: [cell('drink', text('name', { text: item })), cell('cups', text('one'))],
      },
    ),
    element(
      'TableCrossAxis',
      'sum',
      { axis_index: 2, ...fits },
      { elements: [cell('drink', text('Together')), cell('cups', text('two'))] },
    ),
  ];
  const table = element(
    'Table',
    'drinks',
    {
      group_type: 'text',
      ...fits,
      data_source: value('ArbitraryText', drinks, {
        name: 'split_by',
        properties: { separator: ',' },
      }),
    },
    { elements: axes },
  );
  // Who can press a row finds it in the table all the same.
  const workflows = [on_tap('rows', ['RefreshPage'])];
  await open_page(page, server, {
    pages: [web_page('index', {}, { elements: [table], workflows })],
  });
  // The head is built from the same cells as the sum, but its cells have to be announced as column
  // headers. The pressable rows must still be rows with cells, and not turn into buttons.
  await expect(page.getByRole('table')).toMatchAriaSnapshot(`
    - table:
      - row "Drink Cups":
        - columnheader "Drink"
        - columnheader "Cups"
      - row "tea one":
        - cell "tea"
        - cell "one"
      - row "coffee one":
        - cell "coffee"
        - cell "one"
      - row "Together two":
        - cell "Together"
        - cell "two"
  `);
});

test('a popup is called by its first words, a field tells that it is refused, and an icon that does nothing is silent', async ({
  page,
  server,
}) => {
  // The three icons differ in what makes them matter: 'shown' has neither a workflow nor an id of
  // its own, 'Help' has a workflow, and 'Share' has only a `unique_id`, which counts as a button
  // here with `expose_id_option` switched on.
  const icon = { icon: 'phosphor star', min_height_css: '20px', min_width_css: '20px' };
  // The popup has no title; its name for a screen reader has to come from 'Book a room', the first
  // text inside.
  const form = element(
    'Popup',
    'form',
    { container_layout: 'column' },
    {
      elements: [
        text('Book a room', { order: 0 }),
        element('Icon', 'shown', { ...icon, order: 1 }),
        element('Icon', 'Help', { ...icon, order: 2 }),
        element('Icon', 'Share', { ...icon, order: 2, unique_id: 'share' }),
        element('Input', 'Guest', { mandatory: true, min_height_css: '30px', order: 3 }),
        element('Button', 'Send', { ...icon, button_type: 'icon', order: 4 }),
      ],
    },
  );
  const guest = value('GetElement', { element_id: 'Guest' }, { name: 'get_data' });
  // Sending first uses the value of the mandatory field, and shows the alert after that. With
  // 'Guest' empty the first press marks the field as refused; once 'Ida' stands in it, the second
  // press gets through to the alert.
  const workflows = [
    on_tap('Open', ['ShowElement', { element_id: 'form' }]),
    on_tap('Help', ['HideElement', { element_id: 'form' }]),
    on_tap(
      'Send',
      ['DisplayGroupData', { element_id: 'form', data_source: guest }],
      ['AlertShowMessage', { element_id: 'sent', hold: 60_000 }],
    ),
  ];
  const elements = [text('Open'), form, element('Alert', 'sent', { text: 'Sent', ...fits })];
  await open_page(page, server, {
    pages: [web_page('index', {}, { elements, workflows })],
    settings: { expose_id_option: true },
  });
  await page.getByText('Open').click();
  // An empty mandatory field isn't wrong yet. It may be called invalid only after somebody has
  // tried to send it.
  await expect(page.getByRole('textbox')).not.toHaveAttribute('aria-invalid', 'true');
  await page.getByRole('button', { name: 'Send' }).click();
  await expect(page.getByRole('dialog')).toMatchAriaSnapshot(`
    - dialog "Book a room":
      - text: Book a room
      - button "Help"
      - button "Share"
      - textbox "Guest" [invalid]
      - button "Send"
  `);
  await page.getByRole('textbox').fill('Ida');
  await page.getByRole('button', { name: 'Send' }).click();
  // The long `hold` keeps the alert on the page while this looks for it.
  await expect(page.getByRole('alert')).toHaveText('Sent');
});
