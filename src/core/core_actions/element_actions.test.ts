/*
 * Runs element actions in small workflows and looks at what reaches the elements, the view or the
 * native bridge. Most tests go through open, which puts an element called it on a page, records
 * each message that it hears and returns the record as heard. A test then starts the workflow 'go'
 * and compares the record, the visibility or a state. The state 'count', set by a last step, shows
 * whether the workflow got to its end.
 */
import { expect, test, vi } from 'vitest';
import { actions, open_workflows, set_state, state, workflow } from '../../../test/workflows';

// Vitest runs this before the imports, so modules that look for window or the native runtime while
// loading find them.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import '@/core/core_elements';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';

/**
 * Serves twice: as the messages that the element claims to understand, and as the names under
 * which open listens. A message missing here would not be recorded.
 */
const told = [
  ...['set_group_data', 'reset_group', 'set_list_data', 'clear_list', 'show_next', 'show_previous'],
  ...['go_to_page', 'scroll_to', 'scroll_to_self', 'set_focus', 'cancel_upload', 'user_submit'],
  ...['set_marker_data', 'set_marker_selection', 'clear_marker_data', 'map_adjust_zoom'],
];
/**
 * Has just the members that these tests need; the cast covers the rest of ElementDefinition.
 */
const listening = { field_names: {}, get_messages: () => told } as unknown as ElementDefinition;

type Step = Parameters<typeof actions>[number];

/**
 * Further elements are spread after it, so a test can also replace it.
 */
function open(
  steps: Step[],
  elements: Record<string, AuthorValue> = {},
  lib?: AuthorValue,
  states?: Record<string, string>,
) {
  const opened = open_workflows(
    { go: workflow('CustomEvent', {}, actions(...steps)) },
    {
      elements: { it: { type: 'Listening' }, ...elements },
      definitions: { 'Element:Listening': listening },
      lib,
      states,
    },
  );
  // Each entry holds the name and then the arguments, so a message without arguments is a list of
  // one.
  const heard: AuthorValue[] = [];
  const it = opened.find('it');
  for (const name of told) it?.on_message(name, (...args) => heard.push([name, ...args]));
  it?.mark_component(true);
  return { ...opened, it, heard };
}

// Each row has the action, its properties apart from element_id, and the one message expected.
// Some rows show what happens when a property is left out: ListShowPrevious without wrap_around
// sends false, and a 'dynamic_state' without a dynamic value unchecks.
test.each<[string, object, AuthorValue[]]>([
  ['DisplayGroupData', { data_source: 'Emma' }, ['set_group_data', 'Emma']],
  ['ResetGroup', {}, ['reset_group']],
  ['DisplayListData', { data_source: 'Emma' }, ['set_list_data', 'Emma']],
  ['ListClear', {}, ['clear_list']],
  ['ListShowNext', { wrap_around: true }, ['show_next', true]],
  ['ListShowPrevious', {}, ['show_previous', false]],
  ['ListGoToPage', { page: 3 }, ['go_to_page', 3]],
  ['CancelUpload', {}, ['cancel_upload']],
  ['SetCheckboxState', { state: 'checked' }, ['user_submit', true]],
  ['SetCheckboxState', { state: 'dynamic_state' }, ['user_submit', false]],
  ['ScrollToElement', { offset: -20 }, ['scroll_to_self', -20]],
  ['DisplayMapMarkerData', { data_source: 'Emma' }, ['set_marker_data', 'Emma']],
  ['SetCurrentMapMarker', { to_select: 'Emma' }, ['set_marker_selection', 'Emma']],
  ['ClearMapMarkers', {}, ['clear_marker_data']],
  [
    'MapAdjustZoom',
    { manual_setting: true },
    ['map_adjust_zoom', expect.objectContaining({ manual_setting: true, initial_zoom: 10 })],
  ],
])('%s of %j tells its element', async (type, properties, message) => {
  const { run, heard } = open([[type, { element_id: 'it', ...properties }]]);
  await run('go');
  // Polls because ScrollToElement lets the workflow go on before it sends its message, so the
  // record may still be empty when the run ends.
  await expect.poll(() => heard).toEqual([message]);
});

// Five actions aim at an id that the page lacks. The step after them still sets the count, so none
// of them stopped the workflow.
test('what happens to an element that is not there changes nothing', async () => {
  const missing = { element_id: 'elsewhere' };
  const { run, read } = open([
    ...['ShowElement', 'ResetGroup', 'SelectAll', 'SetFocusToElement', 'AnimateElement'].map(
      (type): Step => [type, missing],
    ),
    set_state('count', 1),
  ]);
  await run('go');
  expect(read('count')).toBe(1);
});

// Covers three groups: open stays visible, once is hidden and shown again, and closed is hidden
// and marked as never seen.
test('elements are shown and hidden, but not within a group that nobody has seen', async () => {
  const step = (type: string, element_id: string, more = {}): Step => [
    type,
    { element_id, ...more },
  ];
  const { run, find, it } = open(
    [
      step('ToggleElement', 'it'),
      step('HideElement', 'inner'),
      step('HideElement', 'seen'),
      step('HideElement', 'once'),
      step('HideElement', 'seen_once'),
      step('ShowElement', 'once'),
      step('AnimateElement', 'other', { animation: 'transition.fadeOut' }),
    ],
    {
      other: { type: 'Text' },
      open: { type: 'Group', elements: { seen: { type: 'Text' } } },
      once: { type: 'Group', elements: { seen_once: { type: 'Text' } } },
      closed: { type: 'Group', elements: { inner: { type: 'Text' } } },
    },
  );
  const closed = find('closed');
  closed.do_hide();
  // This mark makes the difference to once, whose child can be hidden while the group itself is
  // hidden.
  closed.has_been_visible = false;
  find('once').mark_component(true);
  const inner = closed.children[0];
  // Kept for comparison, as HideElement on inner must leave the element's own visibility as it
  // was.
  const before = inner?.is_visible_me();
  await run('go');
  expect(it.is_visible()).toBe(false);
  expect(find('other').is_visible()).toBe(false);
  expect(inner?.is_visible_me()).toBe(before);
  // Showing once again doesn't bring back the child that was hidden in the meantime.
  for (const group of [find('open'), find('once')]) {
    expect([group.is_visible(), group.children[0]?.is_visible()]).toEqual([true, false]);
  }
});

// Positions count from 1 and follow the list, not the order of the values. Of c, b and z, b is at
// 2, c at 3 and z is not in the list, which gives [2, 3].
test('entries of a list are selected by their positions', async () => {
  const { run, it, page, heard } = open(
    [
      ['SetSelectedState', { element_id: 'it', value: state('picked') }],
      ['SelectAll', { element_id: 'it' }],
      ['SelectNone', { element_id: 'it' }],
    ],
    {},
    {},
    { picked: 'list.text' },
  );
  const texts = (...items: string[]) => or_throw().db_instance().static_list('text', items);
  it.state('list_data', texts('a', 'b', 'c'));
  // The page keeps the author's state 'picked' under this key.
  page.state('custom.picked_', texts('c', 'b', 'z'));
  await run('go');
  expect(heard.map(([, positions]) => positions)).toEqual([[2, 3], [1, 2, 3], []]);
});

// An address without a scheme gets two slashes in front; one that has a scheme, mailto included,
// reaches the bridge unchanged.
test.each([
  ['shop.example/books', '//shop.example/books'],
  ['https://shop.example', 'https://shop.example'],
  ['mailto:ann@shop.example', 'mailto:ann@shop.example'],
])('the address %s is opened outside', async (url, opened) => {
  const openUrl = vi.fn(async () => {});
  const { run } = open([['OpenURL', { url }]], {}, { native_bridge: { openUrl } });
  await run('go');
  expect(openUrl).toHaveBeenCalledExactlyOnceWith(opened);
});

test('an address that would run as code is never opened', async () => {
  const openUrl = vi.fn(async () => {});
  const { run, read } = open(
    [['OpenURL', { url: ' javascript://%0aalert(1)' }], set_state('count', 1)],
    {},
    { native_bridge: { openUrl } },
  );
  await expect(run('go')).rejects.toThrow('An address that holds code was not opened');
  expect(openUrl).not.toHaveBeenCalled();
  // Unlike a missing element, this error ends the workflow, so the next step must not have run.
  expect(read('count')).not.toBe(1);
});

// The property 'book' is given twice, and the value in custom_property_values wins over 'Emma'.
// The property 'page' has no value and arrives as null.
test('views are opened, and given values, through the view on which the workflow began', async () => {
  const { run, page, read } = open([
    ['MobileNavigateToTab', { element_id: 'view' }],
    [
      'SetViewProperty',
      {
        property: 'book',
        value: 'Emma',
        custom_property_values: {
          0: { property: 'book', value: 'Persuasion' },
          1: { property: 'page' },
        },
      },
    ],
    set_state('count', state('count', { name: 'plus', args: 1 })),
  ]);
  const asked: AuthorValue[] = [];
  for (const name of ['navigate_to_tab', 'set_view_props']) {
    page.on_message(name, (...args) => {
      // The last argument carries the callback on which the workflow waits; without this call the
      // run would not go on.
      asked.push([name, ...args]);
      args.at(-1).cb();
    });
  }
  await run('go');
  expect(asked).toMatchObject([
    ['navigate_to_tab', 'view', {}],
    ['set_view_props', { data: { param_book: 'Persuasion', param_page: null } }],
  ]);
  // The step adds 1 to the count, so a repeated run of it would show as a higher number.
  expect(read('count')).toBe(1);
});

test('a workflow whose view is gone opens the next one from the view that is seen', async () => {
  const message = vi.fn((_name, _view, { cb }) => cb());
  const { run, page } = open(
    [
      ['PauseWFClient', { length: 20 }],
      ['SetViewProperty', { property: 'book', value: 'Emma' }],
      ['MobileNavigate', { element_id: 'view' }],
    ],
    {},
    { native_bridge: { currentView: { message } } },
  );
  // Not awaited yet, so that the page is destroyed during the pause and the later steps find their
  // view gone.
  const ended = run('go');
  page.destroy();
  await ended;
  // The request reaches currentView of the bridge instead of the destroyed page, and
  // SetViewProperty before it did not stop the workflow.
  expect(message).toHaveBeenCalledWith('push_page', 'view', expect.anything());
});
