/*
 * Runs small plugins in a real page and checks what the app promises to their code. The plugin
 * records hold functions as source text; open_page hands them to the app, whose pages then use
 * elements named after plugin and element, such as 'stars-rating'. The tests follow values from
 * app to plugin through properties, and back through published states, events, autobinding and
 * height. Two further tests look at the helpers in the global `u` and at a search client that is
 * set up from settings.
 */
import { flowing } from '../../example/app/older_layout.ts';
import { its } from '../../example/app/parts/basics.ts';
import {
  on_tap,
  type Stored,
  text,
  told_by,
  value,
  workflow,
} from '../../example/app/stored_forms.ts';
import type { PluginElementRecord } from '../../src/lang/contracts/plugin_definition.ts';
import { expect, test } from '../fixtures.ts';
import { drawn, older_page, places } from '../older_pages.ts';
import { element, open_page, web_page } from '../views.ts';

/**
 * The role lets everyone find and see the notes, and write told_text by autobinding, which is the
 * one field the plugin below binds to.
 */
const everyone = {
  permissions: {
    view_all: true,
    search_for: true,
    auto_binding: true,
    binding_fields: { 0: 'told_text' },
  },
};
/**
 * Shared by the element and by the action 'rate', so both take `stars` in the same form.
 */
const number = { name: 'stars', caption: 'Stars', editor: 'DynamicValue', value: 'number' };
const rating: PluginElementRecord = {
  display: 'Rating',
  add_is_visible: true,
  can_fit_height: true,
  fields: { stars: number },
};
/**
 * The merge is shallow: a record with `fields` of its own would replace those of `rating`
 * altogether. The keys matter, as the element type is the plugin's key, a hyphen and 'rating'.
 */
const plugin = (record: PluginElementRecord, plugin_api_version = '4') => ({
  human: 'Stars',
  dependencies: { plugin_api_version, use_document_wrapper: true },
  plugin_elements: { rating: { ...rating, ...record } },
});

test('the code of an element waits for data and scripts, tells the app of events, and is reset', async ({
  page,
  server,
}) => {
  // update() uses `star`, which the second header script sets, so it may run only after the
  // headers are done, although the first script fails to load. It also writes `limit` as if
  // context.async returned at once, while the 5 arrives after 50 ms; the app has to see to it that
  // the text is not left without it.
  const stars = plugin({
    // The first is nowhere to be had.
    headers: {
      snippet: '<script src="https://nowhere.invalid/a.js"></script><script>star = "★"</script>',
    },
    has_reset_fn: true,
    states: { given: { name: 'given', caption: 'given', value: 'number' } },
    events: { rated: { name: 'rated', caption: 'is rated' } },
    actions: {
      rate: {
        caption: 'Rate',
        fields: { stars: number },
        code: {
          fn: `function(instance, properties, context) {
            instance.publishState('given', properties.stars);
            instance.triggerEvent('rated');
          }`,
        },
      },
    },
    code: {
      initialize: {
        fn: `function(instance, context) {
          instance.data.node = $('<p class="drawn">').appendTo(instance.canvas);
        }`,
      },
      update: {
        fn: `function(instance, properties, context) {
          const limit = context.async((done) => setTimeout(() => done(null, 5), 50));
          instance.data.node.text(properties.stars + ' of ' + limit + star);
        }`,
      },
      reset: { fn: `function(instance) { instance.data.node.text('as it was') }` },
    },
  });
  // The values go in a circle. The custom state starts at 3 and feeds the rating. A tap on 'Rate'
  // runs the action with 2, which publishes `given` as 2 and triggers 'rated'; the workflow for
  // that event sets the custom state to 4, and the rating is updated with it.
  const home = web_page(
    'home',
    {},
    {
      custom_states: { stars_: { display: 'stars', value: 'number', default_val: 3 } },
      elements: [
        element('stars-rating', 'rating', { stars: told_by('home', 'custom.stars_') }),
        element('Text', 'told', { text: text('Given: ', told_by('rating', 'get_given')) }),
        element('Text', 'rate', { text: 'Rate' }),
      ],
      workflows: [
        on_tap('rate', ['stars-rate', { element_id: 'rating', stars: 2 }]),
        workflow('stars-rated', 'rated')('rating', [
          'SetCustomState',
          { element_id: 'home', custom_state: 'custom.stars_', value: 4 },
        ]),
      ],
    },
  );
  await open_page(page, server, { plugins: { stars }, pages: [home] });
  const shown = page.locator('.drawn');
  await expect(shown).toHaveText('3 of 5★');
  await page.getByText('Rate', { exact: true }).click();
  await expect(page.getByText('Given: 2')).toBeVisible();
  await expect(shown).toHaveText('4 of 5★');
  const find = "Lib().element.get_page().find_instance_by_id('rating')";
  // The message 'reset_input' is what leads to the plugin's reset function, which has_reset_fn
  // announces.
  await page.evaluate(`${find}.message('reset_input')`);
  await expect(shown).toHaveText('as it was');
});

test('on older pages code sets the height of its element, or the element has that of its content', async ({
  page,
  server,
}) => {
  // Version '2' is passed because this code reads `properties.kestro`, where min_height_css and
  // fit_height are functions to be called. Its height is set by hand through setHeight.
  const old = plugin(
    {
      code: {
        initialize: { fn: 'function(instance, context) { instance.setHeight(55) }' },
        update: {
          fn: `function(instance, properties) {
            const { min_height_css, fit_height } = properties.kestro;
            instance.canvas.text(min_height_css() + ' ' + fit_height());
          }`,
        },
      },
    },
    '2',
  );
  // This one sets no height at all, so the element has to take the 70 px of the node that it
  // appends.
  const tall = plugin({
    code: {
      initialize: {
        fn: `function(instance) { instance.canvas.append('<div style="height: 70px">') }`,
      },
      update: { fn: 'function() {}' },
    },
  });
  // The four numbers are left, top, width and height, as drawn before any code has run.
  const elements = {
    old: drawn('old-rating', [10, 10, 100, 30]),
    tall: drawn('tall-rating', [10, 50, 100, 30]),
    below: drawn('Text', [10, 90, 100, 20], { text: 'below' }),
  };
  const data = flowing(400, elements, [[['old', 'tall', 'below']]]);
  await page.setViewportSize({ width: 400, height: 500 });
  await open_page(page, server, {
    plugins: { old, tall },
    pages: [older_page({ width: 400, height: 300 }, elements, data)],
  });
  // Growth pushes down what lies beneath. 'old' grows from 30 to 55, so 'tall' moves from 50 to
  // 75. 'tall' grows from 30 to 70, so 'below' moves by 25 + 40, from 90 to 155. The gaps between
  // them stay as drawn.
  await expect
    .poll(() => places(page, 'old', 'tall', 'below'))
    .toEqual([
      [10, 10, 100, 55],
      [10, 75, 100, 70],
      [10, 155, 100, 20],
    ]);
  await expect(page.getByText('0px true')).toBeVisible();
});

test('plugins find in `u` what makes nodes of the document, and tells how they stand', async ({
  page,
  server,
}) => {
  await open_page(page, server, { pages: [web_page('index')] });
  // `u` may appear only some time after the page has opened, so the test polls, and the question
  // mark keeps an early try from throwing.
  await expect.poll(() => page.evaluate('typeof globalThis.u?.div')).toBe('function');
  // All of it runs in the page, and only plain values are returned, since nodes can't be handed
  // over to the test. The opacity is read after complete_cb has ended the wait, when the animation
  // is over.
  const found = await page.evaluate(`(async () => {
    const box = u.div('box wide', document.body).css({ position: 'fixed', width: 80, height: 20 });
    const inner = u.div('', box).html(u.bbcode_to_html('[b]<i>[/b]'));
    const picture = u.img('tiny', box, 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7');
    const field = u.input('file', box);
    let blurred = 0;
    field.on('blur', () => blurred++);
    u.trigger_blur(field);
    await new Promise((end) => u.velocity(inner, { opacity: 0.5 }, { duration: 10, complete_cb: end }));
    return {
      is_fixed: [u.is_fixed(inner), u.is_fixed(document.body)],
      seen: u.isScrolledIntoView(box).status,
      width: u.real_inner_width(box), opacity: inner.css('opacity'), text: inner.text(),
      type: field[0].type, blurred, picture: picture[0].width, full: u.is_fullscreen(),
      css: u.apply_css_fallbacks('display', ['nonsense', 'grid', 'block']),
      shared: u.to_num('5'),
    };
  })()`);
  // `inner` counts as fixed because the box around it is. The text '<i>' shows that bbcode_to_html
  // escapes angle brackets, and 'grid' is the first value in the list that the browser knows for
  // display.
  expect(found).toEqual({
    is_fixed: [true, false],
    seen: true,
    width: 80,
    opacity: '0.5',
    text: '<i>',
    type: 'file',
    blurred: 1,
    picture: 1,
    full: false,
    css: 'grid',
    shared: 5,
  });
});

test('what code tells late is meant for the row that was touched, whatever its place shows by then', async ({
  page,
  server,
}) => {
  // A click does not tell the app anything yet. It leaves a global function that holds on to this
  // instance, so the test can change the data first and call tell_late() afterwards.
  const keeper = plugin({
    support_autobinding: true,
    autobinding_value: 'text',
    events: { kept: { name: 'kept', caption: 'is kept' } },
    code: {
      initialize: {
        fn: `function(instance, context) {
          $('<button>Keep</button>').appendTo(instance.canvas).on('click', () => {
            globalThis.tell_late = () => {
              instance.publishAutobinding('kept');
              instance.triggerEvent('kept');
            };
          });
        }`,
      },
      update: { fn: 'function() {}' },
    },
  });
  const field = (display: string) => ({ display, value: 'text' });
  const note = {
    display: 'Note',
    privacy_role: { everyone },
    fields: { name_text: field('name'), room_text: field('room'), told_text: field('told') },
  };
  const size = { fit_height: true, min_height_css: '0px' };
  // `more` goes into the search and `properties` come last in the element, so rows: 5 replaces the
  // 2 given here. Sorting by name makes the place of each note predictable. Only the list 'hall'
  // gets the plugin element, so its id 'keep' is used once.
  const notes = (id: string, properties: Stored, more: Stored) =>
    element(
      'RepeatingGroup',
      id,
      {
        group_type: 'custom.note',
        container_layout: 'row',
        rows: 2,
        columns: 1,
        ...size,
        data_source: value('Search', {
          ...more,
          type_to_find: 'custom.note',
          sort_field: 'name_text',
        }),
        ...properties,
      },
      {
        elements: [
          element('Text', `name_${id}`, {
            text: text(its('name_text'), its('told_text')),
            ...size,
          }),
          ...(id === 'hall'
            ? [
                element('keeper-rating', 'keep', {
                  auto_binding: true,
                  bind_field: 'told_text',
                  ...size,
                }),
              ]
            : []),
        ],
      },
    );
  const in_hall = {
    constraints: { 0: { key: 'room_text', constraint_type: 'equals', value: 'hall' } },
  };
  // Stands for the note in the row where the event took place, not for a fixed one; this is what
  // the workflow deletes.
  const pressed = value('ElementAncestor', { ancestor_type: 'RepeatingGroup', fetch_data: true });
  const index = web_page(
    'index',
    {},
    {
      elements: [notes('hall', { order: 0 }, in_hall), notes('all', { order: 1, rows: 5 }, {})],
      workflows: [workflow('keeper-kept', 'kept')('keep', ['DeleteThing', { to_delete: pressed }])],
    },
  );
  // The id serves as the name too. Writing the same id again changes the room and does not touch
  // told_text.
  const write = (id: string, room_text: string) =>
    server.write([{ id, type: 'custom.note', changes: { name_text: id, room_text } }]);
  for (const id of ['a', 'b', 'c']) write(id, 'hall');
  await open_page(page, server, { plugins: { keeper }, pages: [index], user_types: { note } });
  const [hall, all] = [page.locator('.name_hall:visible'), page.locator('.name_all:visible')];
  // Three notes are in the hall, but it has two rows, so 'c' waits outside until one of the others
  // leaves.
  await expect(hall).toHaveText(['a', 'b']);

  // The button touched belongs to 'a'. Once 'a' has left the hall, the first place shows 'b', so
  // whatever is told now must not reach 'b'.
  await page.getByText('Keep').first().click();
  write('a', 'elsewhere');
  await expect(hall).toHaveText(['b', 'c']);
  await page.evaluate('tell_late()');
  await expect(all).toHaveText(['akept', 'b', 'c']);
  // The late event must not delete the note now shown in that place. As nothing should change, the
  // test can only wait a little and look again.
  await page.waitForTimeout(300);
  await expect(all).toHaveText(['akept', 'b', 'c']);
  // What has come into its place can be touched, too.
  const reply = page.waitForResponse(/workflow.start/);
  // The hall now shows 'b' and 'c', so the last button is that of 'c', and this time its row is
  // still there: the workflow deletes it. Listening for the reply began before the click, so a
  // quick one can't be missed.
  await page.getByText('Keep').last().click();
  await page.evaluate('tell_late()');
  await reply;
  await expect(all).toHaveText(['akept', 'b']);
});

test('an app with an outside index has its client from the start', async ({ page, server }) => {
  const client = "u.require('./shared/algolia_client').get_search_client().appId";
  const pages = [web_page('index')];
  const general_keys = { algolia_application_id: 'SHOP', algolia_search_key: 'key' };
  await open_page(page, server, { pages, settings: { general_keys } });
  await expect(page.locator('.main-page')).toBeAttached();
  // The page has no elements and so no search that could create the client on demand; it has to
  // exist from the settings alone.
  expect(await page.evaluate(client)).toBe('SHOP');
});
