/*
 * Exercises the editing side of the app's language objects against a small app held in memory.
 * Before each test a fresh `json` tree and a recording `host` are built and handed to
 * `open_world`, so tests share these variables but not the data in them. A test acts through nodes
 * from `app()` and `find()` or through shared helpers. It then checks the nodes again, the tree
 * through `stored`, the written paths through `json.changes()`, or what reached the editor through
 * `host.told()`. Reading `json.changes()` also empties it, which is why several tests call it once
 * and drop the result before the step they measure.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { add_type } from '../../example/page/editor/add';
import { derived } from '../../example/page/editor/derived';
import { EditableJSON } from '../../test/editable_json';
import { editor_host } from '../../test/editor_host';
import { open_world } from '../../test/world';

// Static imports are evaluated before ordinary statements, so a plain assignment here would come
// too late for a module that reads these globals while loading. `vi.hoisted` moves the assignment
// ahead of the imports.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, kestro_bundle_name: 'edit' }));

import core_actions from '@/core/core_actions';
import core_actions_consts, {
  updateActionElementMapping,
} from '@/core/core_actions/utilities/core_actions_consts';
import '@/core/core_elements';
import { registered_elements } from '@/core/core_elements/core_elements_utilities/element_registry';
import {
  addAppBar,
  addAppBarButton,
  addDefaultAppBarButton,
  getAppBar,
  removeAppBar,
} from '@/core/core_elements/shared/app_bar_utils';
import { declared_parameters } from '@/core/core_elements/shared/custom_parameters';
import {
  addDefaultTabItem,
  addTabItem,
  createGlobalTabBar,
  findTabItem,
  getGlobalTabBar,
  removeTabItem,
} from '@/core/core_elements/shared/tab_bar_utils';
import core_events from '@/core/core_events';
import { Service } from '@/external';
import { Oauth2 } from '@/external/authenticators';
import { mobile_view_id_to_name } from '@/lang/app/name_maps';
import { appquery } from '@/lang/appquery';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { TextExpression } from '@/lang/expressions/TextExpression';
import { expand_object, shrink_object } from '@/lang/json/shrinks';
import * as ktypes from '@/lang/ktypes';
import { addSwipeAction, addVerticalList } from '@/lang/mobile_views/list_scaffolds';
import { setElementViewType, view_type_field } from '@/lang/mobile_views/view_type';
import { create } from '@/lang/nodes';
import { or_throw } from '@/lib';
import { fontWeights } from '@/mobile/styles/fonts';
import { register_plugin } from '@/services/shared/plugin_registry';
import './editing';
import type { EditedAction, EditedApp, EditedElement } from './host';

let json: EditableJSON;
let host: ReturnType<typeof editor_host>;
/**
 * A function rather than a value, because `json` and the world are replaced before each test. The
 * casts here and in `find` are not checked at run time: an id that matches nothing shows up where
 * the result is used.
 */
const app = () => appquery.app() as EditedApp;
const find = (id: string) => app().element(id) as EditedElement;
/**
 * The tree holds objects in shrunk form, so they are expanded before being compared with literals
 * that use the long names.
 */
const stored = (path: string) => expand_object(json.child_by_path(path)._raw());

beforeEach(() => {
  host = editor_host({ edits: false });
  const element = (id: string, type: string, properties = {}) => ({ id, type, properties });
  // The fixture is written with long names and shrunk into the form the tree holds. The Text
  // element has id `a` but is stored under `key_a`, so `find('a')` goes by id while paths in the
  // expectations go by key. Code that takes the two for the same thing fails here.
  json = new EditableJSON(
    shrink_object({
      user_types: {
        book: { display: 'Book', fields: { title_text: { display: 'title', value: 'text' } } },
      },
      option_sets: {
        mood: { display: 'Mood', attributes: { hue_: { display: 'hue', value: 'text' } } },
      },
      api: {
        remind: {
          id: 'remind',
          type: 'APIEvent',
          properties: {
            wf_name: 'remind',
            parameters: {
              0: { key: 'whom', value: 'text' },
              1: { key: 'days', value: 'number', optional: true },
              2: { key: 'note', value: 'text', optional: true },
            },
          },
        },
      },
      mobile_views: {
        home: {
          id: 'home',
          name: 'home',
          type: 'Page',
          is_mobile_view: true,
          workflows: {
            tap: { id: 'tap', type: 'CustomEvent', properties: {}, actions: {} },
          },
          custom_states: { lit_: { display: 'lit', value: 'boolean' } },
          properties: { backdrop_background_style: 'gradient' },
          elements: {
            key_a: element('a', 'Text', { text: 'Hello' }),
            bar: element('bar', 'AppBar'),
          },
        },
      },
    }),
  );
  // `host.lib` is spread first, so an entry below replaces one of the same name from the host.
  open_world({
    lib: {
      ...host.lib,
      // Reads `json` when called, so the root node is made over the tree of the running test.
      app: () => create('ApplicationVersion', json),
      appname: () => 'shop',
      derived,
      // Names look like `Element:Text`: the part before the colon picks the registry and the part
      // after it the entry. An unknown kind or type gives undefined instead of throwing.
      load_plugin: (name: string) => {
        const [kind = '', type = ''] = name.split(':');
        return { Element: registered_elements, Action: core_actions, Event: core_events }[kind]?.[
          type
        ];
      },
      plugin_prefixes: { element: 'Element:', action: 'Action:', event: 'Event:' },
    },
  });
});

/**
 * Types of the view's live elements, in the order `elements()` gives them. That is not the order
 * of the fixture, which lists the Text first while the AppBar is expected first.
 */
const shown = () =>
  find('home')
    .elements()
    .to_array()
    .map((element) => element.type());

test('a view becomes a list and itself again, and nothing is lost on the way', () => {
  const view = find('home');
  expect(shown()).toEqual(['AppBar', 'Text']);
  setElementViewType(view, 'vertical_list', true);
  expect(shown()).toEqual(['AppBar', 'VerticalList']);
  expect(view.elements().to_array().at(-1)?.elements().to_array()[0]?.type()).toBe(
    'VerticalListItem',
  );
  // The Text is set aside, not destroyed: it is marked as soft deleted and still has the view as
  // its parent, which is what lets the way back restore it.
  expect([find('a').soft_deleted(), find('a').parent()?.id()]).toEqual([true, 'home']);

  // The way back goes through the callback of the panel's field, so this route is covered as well
  // as the direct call.
  view_type_field(view).on_change?.('scrollable');
  expect(shown()).toEqual(['AppBar', 'Text']);
  expect(stored('mobile_views.home.elements.key_a').properties.text).toBe('Hello');
  // The whole object is compared, so the switches may leave no other property behind. The gradient
  // of the fixture has become `none`.
  expect(stored('mobile_views.home.properties')).toEqual({
    backdrop_background_style: 'none',
    container_vert_alignment: 'flex-start',
  });

  // The list that was made first comes back.
  const list = view.soft_deleted_elements()[0]?.id();
  // Going back to scrolling soft deleted the list. Its id is kept here to tell a revived list from
  // a newly made one, which would have the same type.
  setElementViewType(view, 'vertical_list', false);
  expect(view.elements().to_array().at(-1)?.id()).toBe(list);
  // One `commit_merge` for each of the three switches, however many writes a switch needs.
  expect(host.told()).toEqual([['commit_merge'], ['commit_merge'], ['commit_merge']]);
});

test('what is left where a colleague changed something that was deleted is nothing', () => {
  // A late write to a deleted object leaves its properties with neither an id nor a type. Such a
  // remnant must not turn up as a node in the lists below.
  const rest = { properties: { text: 'Late' } };
  const places = ['elements.key_b', 'soft_deleted_elements.key_c', 'workflows.late'];
  for (const place of places) json.child_by_path(`mobile_views.home.${place}`).set(rest);
  for (const place of ['mobile_views', 'element_definitions', 'api']) {
    json.child_by_path(`${place}.late`).set(rest);
  }
  const home = find('home');
  // Remnants were planted in the view's elements, soft deleted elements and workflows, and in the
  // app's views, reusable elements and API workflows. Each of the six lists must hold just what
  // the fixture put there.
  const found = [home.elements(), home.soft_deleted_elements(), home.events(), app().pages()];
  const ids = [...found, app().custom_definitions(), app().api().events()].map((nodes) =>
    [...nodes].map((node) => node.id()),
  );
  expect(ids).toEqual([['bar', 'a'], [], ['tap'], ['home'], [], ['remind']]);
});

test('what moves stands at its new place before it leaves the old one', () => {
  json.changes();
  find('a').soft_delete();
  // The order of the writes matters: between the two the element is in both places, whereas the
  // reverse order would leave a moment in which it is in neither.
  expect(json.changes().map(([path]) => path)).toEqual([
    'mobile_views.home.soft_deleted_elements.key_a',
    'mobile_views.home.elements.key_a',
  ]);
});

test('swipe actions line up from the edge of their side', () => {
  const orders = (['leading', 'leading', 'trailing', 'trailing'] as const).map(
    (side) => addSwipeAction(find('a'), side).properties.order,
  );
  // Leading actions count up (0, 1) and trailing ones count down (0, -1). The first action of
  // either side gets 0, and later ones move away from it in opposite directions.
  expect(orders).toEqual([0, 1, 0, -1]);
});

test('an author makes views, settings and global elements, and deletes what he no longer wants', () => {
  const id = app().new_page('Cart', { type: 'MobileView' });
  expect(app().page(id)?.is_mobile()).toBe(true);
  expect(app().page(id)?.default_width()).toBe(393);
  // Without a type `new_page` makes a web page, which starts with responsive version 1.
  expect(app().page(app().new_page('Shop'))?.get_responsive_version()).toBe(1);
  app().set_setting(true, 'project.mobile_app_editor', true);
  expect(app().get_public_setting('project.mobile_app_editor')).toBe(true);
  const bar = app().new_global_element('TabBar', { default_name: 'Tab Bar' });
  expect(app().global_elements().to_array()[0]?.id()).toBe(bar);
  json.changes();
  find('a').delete({ user_action: 'Delete Element Button' });
  // A real delete is a single write at the element's own path, unlike the two writes of a soft
  // delete. The second item is not the written value but what is known of the change, here the
  // name taken from `user_action`.
  expect(json.changes()).toEqual([
    ['mobile_views.home.elements.key_a', { name: 'Delete Element Button' }],
  ]);
  expect(find('a').exists()).toBe(false);
});

test('with an element go the workflows that only it and what it holds would start', () => {
  const home = json.child_by_path('mobile_views.home');
  const button = { id: 'key', type: 'Button', properties: {} };
  home
    .child('elements')
    .child('row')
    .set({ id: 'row', type: 'Group', elements: { key: button } });
  // `of_row` belongs to the group being deleted, `of_key` to the button inside it and `of_a` to an
  // element that stays. The fixture's `tap` names no element, so it has to survive too.
  for (const [id, element_id] of Object.entries({ of_row: 'row', of_key: 'key', of_a: 'a' })) {
    const event = { id, type: 'ButtonClicked', properties: { element_id }, actions: {} };
    home.child('workflows').child(id).set(event);
  }
  find('row').delete();
  expect(Object.keys(stored('mobile_views.home.workflows'))).toEqual(['tap', 'of_a']);
});

// Each row gives a type, the name of a message on it, the words used in the question and the path
// that is written. Fields and attributes are marked through a `deleted` entry and keep their
// record, while for a custom state the write is at the record itself.
test.each([
  ['custom.book', 'title_text', 'field title', 'user_types.book.fields.title_text.deleted'],
  ['option.mood', 'hue_', 'attribute hue', 'option_sets.mood.attributes.hue_.deleted'],
  ['element.home', 'custom.lit_', 'custom state lit', 'mobile_views.home.custom_states.lit_'],
])('of %s, %s is deleted where expressions offer it', (type, name, called, path) => {
  // Deletion starts from the spec of the message, as it is offered in an expression. The question
  // comes first and the commit follows it.
  ktypes.get(type).get_message(name).spec?.delete_cb?.();
  expect(host.told()).toEqual([
    ['ask', `Delete ${called}?`],
    ['commit', undefined],
  ]);
  expect(json.changes()).toEqual([[path, undefined]]);
});

/** What an author is told of the workflow. */
function issues(
  type: string,
  properties: object,
  ...actions: [type: string, properties?: object][]
) {
  // Actions are keyed by position and get the ids `step0`, `step1` and so on, which later tests
  // rely on.
  const stored = actions.map(([name, given = {}], at) => [
    at,
    { id: `step${at}`, type: name, properties: given },
  ]);
  // Replaces the whole `tap` workflow, so nothing of an earlier type or action remains. Several
  // tests call `issues` just for this effect and ignore the messages.
  json
    .child_by_path('mobile_views.home.workflows.tap')
    .set({ id: 'tap', type, properties, actions: Object.fromEntries(stored) });
  const told: string[] = [];
  const report = (message: string) => void told.push(message);
  const event = app().event('tap');
  // The event is checked before its actions, so its messages come first. A type without a check of
  // its own adds nothing.
  event?.E.check_for_errors?.(event, report);
  for (const action of event?.actions() ?? []) action.A.check_for_errors?.(action, report);
  return told;
}

/**
 * Declares one return value, which is what makes a `TerminateWorkflow` at the end compulsory in
 * the rows below.
 */
const returns = { return_types: { 0: { return_id: 'a', display: 'a', ktype_id: 'text' } } };
/**
 * Any condition, even a constant one, makes an action conditional, so a `TerminateWorkflow` with
 * it does not count as the unconditional end.
 */
const never = { condition: false };
/**
 * Arguments are stored under `_wf_param_` plus the parameter's key. `days` is given and `whom` is
 * left out: `whom` is required, so using this as it stands is reported, while the absent `note` is
 * optional and passes.
 */
const remind = { api_event: 'remind', _wf_param_days: 2 };

// Each row gives the event type, its properties, its actions and the expected messages in order.
// Neighbouring rows differ in one point: `find books` is refused for its space, yet the same name
// passes once `expose` is false.
test.each<[string, object, [string, object?][], (string | RegExp)[]]>([
  ['CustomEvent', {}, [['TerminateWorkflow']], []],
  ['CustomEvent', returns, [['TerminateWorkflow']], []],
  ['CustomEvent', returns, [['TerminateWorkflow', never]], [/must end with a unconditional/]],
  [
    ...(['CustomEvent', returns] as const),
    [['TerminateWorkflow'], ['TerminateWorkflow']],
    [/more than one unconditional/, /must be at the end/],
  ],
  ['APIEvent', { wf_name: 'find-books' }, [], []],
  ['APIEvent', {}, [], [/^New API workflow\.\.\. - the API workflow name should not be empty$/]],
  ['APIEvent', { wf_name: 'find books' }, [], [/should not have any spaces/]],
  ['APIEvent', { wf_name: 'find books', expose: false }, [], []],
  ['APIEvent', { wf_name: 'books/?' }, [], [/illegal characters/]],
  ['APIEvent', { wf_name: 'a', parameters: { 0: { param_name: ' b' } } }, [], [/parameter b has/]],
  ['APIEvent', { wf_name: 'a' }, [['APIReturnData']], []],
  ['PageLoaded', {}, [['ScheduleAPIEvent', { ...remind, _wf_param_whom: 'Ann' }]], []],
  ['PageLoaded', {}, [['ScheduleAPIEventOnList', remind]], [/parameter whom should not be empty$/]],
  [
    ...(['PageLoaded', {}] as const),
    [['ScheduleAPIEvent', { ...remind, _wf_param_whom: 3 }]],
    [/parameter whom should be of type text, not number/],
  ],
  ['PageLoaded', {}, [['ScheduleAPIEvent', { api_event: 'gone' }]], [/API workflow should not be/]],
  ['PageLoaded', {}, [['LaunchCamera']], [/Turn these permissions on/]],
  ['PageLoaded', {}, [['ResetGroup', { element_id: 'a' }]], [/^Reset group: Text is of a type/]],
  ['PageLoaded', {}, [['ScrollToElement', { element_id: 'a' }]], []],
])('an author hears of what is wrong in %s with %j and %j', (type, properties, steps, expected) => {
  // The arrays must match in length as well, so an unexpected extra message fails a row just as a
  // missing one does.
  expect(issues(type, properties, ...steps)).toEqual(
    expected.map((message) => expect.stringMatching(message)),
  );
});

test('an action is offered the elements of its page, and goes in a way that can be undone', () => {
  issues('PageLoaded', {}, ['ShowElement', { element_id: 'a' }], ['ListShowNext']);
  const [show, next] = [...(app().event('tap')?.actions() ?? [])] as EditedAction[];
  const [element_id] = next?.A.fields?.(next) ?? [];
  // The choice is given as a query by element type, not as a fixed list of ids.
  expect(element_id?.set).toMatchObject({
    set: 'PageElementsByType',
    given: [{}, ['RepeatingGroup']],
  });
  const { element_id: metadata } = show?.get_field_metadata() ?? {};
  // An id is valid if it belongs to an element that exists.
  expect(['a', 'nobody'].map((id) => metadata?.validate?.(id))).toEqual([true, false]);
  next?.delete({ user_action: 'Delete key' });
  // Besides its own data, the report carries the id of the action before it, `step0`, so the
  // deleted action can be put back in its place. `data` is split off because just its type is
  // compared.
  const { data, ...told } = host.told()[0]?.[2] ?? {};
  expect(told).toMatchObject({ parent_id: 'step0', id: 'step1' });
  expect(data.type).toBe('ListShowNext');
});

const types_in = (element?: GenericElement | null) =>
  (element?.elements().to_array() ?? []).map((child) => child.type());

test('a view gets its app bar back as it was, and buttons line up in it', () => {
  const view = find('home');
  const bar = getAppBar(view) as EditedElement;
  addAppBarButton(bar, 'leading', { text: 'Back' });
  addDefaultAppBarButton(bar, 'trailing');
  const buttons = bar
    .elements()
    .map((button) => [
      ...['app_bar_button_type', 'order', 'text'].map((name) => button.get_static_property(name)),
    ]);
  // Sorted so that the check does not depend on the order of the elements. The buttons share one
  // count across both sides (1, then 2), unlike swipe actions, which count per side.
  expect([...buttons].sort()).toEqual([
    ['leading', 1, 'Back'],
    ['trailing', 2, 'Button'],
  ]);
  removeAppBar(view);
  expect(getAppBar(view)).toBeUndefined();
  addAppBar(view);
  // Both buttons are back, so adding a bar after removing it restores the old one instead of
  // starting with an empty one.
  expect(getAppBar(view)?.elements().to_array()).toHaveLength(2);
});

test('an app gets tabs, and a tab that comes back has what its author gave it', () => {
  createGlobalTabBar('home');
  const bar = () => getGlobalTabBar() as EditedElement;
  const cart = app().new_page('Cart', { type: 'MobileView' });
  // `properties` goes to the tab itself, while `selected` goes to a state of it, which is read
  // back further down.
  addTabItem(bar(), cart, { properties: { text: 'Basket' }, selected: { icon: 'fa fa-star' } });
  // Captions sorted by the `order` property, so the expectations state the order of the tabs and
  // not that of storage.
  const texts = () =>
    bar()
      .elements()
      .to_array()
      .sort((a, b) => a.get_static_property('order') - b.get_static_property('order'))
      .map((item) => item.get_static_property('text'));
  expect(texts()).toEqual(['home', 'Basket']);
  removeTabItem(bar(), cart);
  expect(texts()).toEqual(['home']);
  // Without a third argument the removed tab returns as it was, with the caption `Basket` and the
  // icon of its state.
  addTabItem(bar(), cart);
  expect(texts()).toEqual(['home', 'Basket']);
  const [state] = findTabItem(bar(), cart)?.states() ?? [];
  expect(state?.get_static_property('icon')).toBe('fa fa-star');
  removeTabItem(bar(), cart);
  // An empty object is not the same as no argument: the author's caption is dropped and the tab
  // takes the name of its view, `Cart`.
  addTabItem(bar(), cart, {});
  expect(texts()).toEqual(['home', 'Cart']);
  expect(addDefaultTabItem(bar()).get_static_property('text')).toBe('New TabItem');
  expect(types_in(bar())).toHaveLength(3);
  // Deleting the view takes its tab along, while the tab that leads to no view stays.
  find(cart).delete();
  expect(texts()).toEqual(['home', 'New TabItem']);
});

test('what a view has only once has one place, whichever author adds it first', () => {
  // Makes a view, adds an app bar twice and a list once, and returns the paths each step wrote.
  // The view's generated id is replaced by `new` so that two runs can be compared.
  const added = () => {
    const id = app().new_page('New', { type: 'MobileView' });
    const places = [addAppBar, addAppBar, addVerticalList].map((add) => {
      json.changes();
      add(find(id));
      return json.changes().map(([path]) => path.replaceAll(id, 'new'));
    });
    find(id).delete();
    return places;
  };
  const first = added();
  // The second app bar writes nothing, because the view already has one.
  expect(first.map((changes) => changes.length)).toEqual([1, 0, 1]);
  // Equal paths in both runs show that the keys do not depend on anything generated. Two authors
  // who add the same thing therefore write to one place instead of making two of it.
  expect(added()).toEqual(first);
});

test('a transition is shown in the panel of its element', () => {
  const on_shown = vi.fn();
  find('a').transition('opacity')?.find_in_editor(true, on_shown);
  // The element has to be selected before the tab, since the tab belongs to that element's panel.
  expect(host.told()).toEqual([
    ['select_to_edit', 'a'],
    ['select_tab', 'transitions'],
  ]);
  expect(on_shown).toHaveBeenCalled();
});

test('a new page is found by its name', () => {
  const id = app().new_page('Cart', { type: 'MobileView' });
  expect([app().get_mobile_view_by_name('Cart')?.id(), mobile_view_id_to_name(id)]).toEqual([
    ...[id, 'Cart'],
  ]);
});

test('lists are paged through, and tables where the page says that they are released', () => {
  const targets = () => core_actions_consts.action_element_mapping.ListShowNext;
  vi.stubGlobal('zudir', true);
  // The mapping is computed by this call and then kept, so a change of the global has no effect
  // until it is called again.
  updateActionElementMapping();
  expect(targets()).toEqual(['RepeatingGroup', 'Table']);
  vi.unstubAllGlobals();
  // The mapping lives in a module and is not rebuilt by `beforeEach`. Recomputing it without the
  // global also keeps the extra type from reaching later tests.
  updateActionElementMapping();
  expect(targets()).toEqual(['RepeatingGroup']);
});

test('what can not be drawn or read is reported', () => {
  // Builds an expression that reads the message `name` from the element `element_id`.
  const at = (element_id: string, name: string) => ({
    type: 'GetElement',
    properties: { element_id },
    next: { type: 'Message', name },
  });
  const data = (element_id: string, name = 'get_group_data') => ({
    group_type: 'custom.book',
    data_source: at(element_id, name),
  });
  // `one` and `list` take their data from themselves and are reported. `two` reads from `one`,
  // which is allowed, but holds a floating group that has to stand directly under the view.
  const groups = {
    one: { id: 'one', type: 'Group', name: 'One', properties: data('one') },
    two: {
      id: 'two',
      type: 'Group',
      name: 'Two',
      properties: data('one'),
      elements: { deep: { id: 'deep', type: 'FloatingGroup', name: 'Deep', properties: {} } },
    },
    list: {
      id: 'list',
      type: 'RepeatingGroup',
      name: 'L',
      properties: data('list', 'get_list_data'),
    },
  };
  const bound = (id: string) => ({
    [id]: { id, type: 'Input', name: id, properties: { auto_binding: true, bind_field: 'x_text' } },
  });
  const with_type = { id: 'full', type: 'Group', properties: { group_type: 'custom.book' } };
  // Replaces all the elements of the view. The inputs `unbound` and `bound` are set up alike, and
  // just the second stands in a group with a data type to save into.
  json.child_by_path('mobile_views.home.elements').set({
    ...groups,
    ...bound('unbound'),
    full: { ...with_type, elements: bound('bound') },
  });
  const told = ['one', 'two', 'deep', 'list', 'unbound', 'bound'].map((id) => {
    const report = vi.fn();
    find(id).E.check_for_errors?.(find(id), report);
    // An element without problems gives an empty string.
    return report.mock.calls.flat().join();
  });
  expect(told).toEqual([
    "One: the data source can't be the element itself",
    '',
    'Deep: Floating Group must be right under the mobile view. Instead it is under Two',
    "L: the data source can't be the element itself",
    expect.stringMatching(/^unbound: what is filled in is saved nowhere/),
    '',
  ]);
});

test('what a view takes is declared in its panel, and given where an action opens the view', () => {
  const parameter = (param_id: string, editor_type: string, more: object) => ({
    param_id,
    param_name: param_id.toUpperCase(),
    editor_type,
    ...more,
  });
  // One parameter for each case: a text with a default, a required list, a checkbox, a colour, and
  // a value whose type has not been chosen yet.
  const parameters = {
    0: parameter('a', 'DynamicValue', { ktype_id: 'text', default_value: 'Hello' }),
    1: parameter('b', 'DynamicValue', { ktype_id: 'image', is_list: true, optional: false }),
    2: parameter('c', 'Checkbox', { default_value: true }),
    3: parameter('d', 'Color', { default_value: 'rgba(2, 5, 211, 0.5)' }),
    4: parameter('e', 'DynamicValue', {}),
  };
  json.child_by_path('mobile_views.home.properties.parameters').set(parameters);
  issues('PageLoaded', {}, ['MobileNavigate', { element_id: 'home' }]);
  const [action] = [...(app().event('tap')?.actions() ?? [])] as EditedAction[];
  const [target, values] = action?.A.fields?.(action) ?? [];
  expect(target?.set).toMatchObject({ set: 'Object', given: [{ home: 'home' }] });
  // Each declared parameter becomes one row. A default turns into the placeholder, and `is_list`
  // with `image` becomes the type `list.image`. The parameter without a type still gets a row.
  expect(values?.sub_properties?.()).toMatchObject([
    { caption: 'A', subcaption: 'text', editor: 'ShortText', placeholder: 'Hello' },
    { caption: 'B', editor: 'Basic', ktype: 'list.image', optional: false },
    { caption: 'C', subcaption: 'Checkbox', editor: 'Checkbox', placeholder: true },
    { caption: 'D', subcaption: 'Color picker', editor: 'Color', dynamic: true },
    { caption: 'E', subcaption: 'null', editor: 'Basic', optional: true },
  ]);

  const declared = find('home')
    .fields()
    .find(({ name }) => name === 'parameters');
  const records = declared_parameters(find('home'));
  // Defaults are shown in short form. For the colour 2, 5 and 211 become 02, 05 and D3, and the
  // opacity is left out.
  expect(records.map((record) => declared?.records?.show(record).context)).toEqual([
    ...['Hello', '(no default value)', 'True', '#0205D3', '(no default value)'],
  ]);
  // A missing default does not make a parameter incomplete, as the second one shows. The last one
  // is incomplete because a dynamic value needs a type.
  expect(records.map((record) => declared?.records?.is_complete(record))).toEqual([
    ...[true, true, true, true, false],
  ]);

  // A parameter's own default can't be made of itself.
  const messages = ktypes.get('element.home');
  const owner_node = records[0]?.property('default_value');
  // Seen from the default value of the first parameter, that parameter is filtered out and the
  // second is still offered.
  expect(
    ['param_a', 'param_b'].map((name) =>
      messages.get_message(name).spec?.filter_context?.({ owner_node }),
    ),
  ).toEqual([false, true]);
});

test('only the caption of an option may speak of the option', () => {
  // The same expression is put into both properties, so a difference in the result can come from
  // nothing but the property it stands in.
  const text = { type: 'TextExpression', entries: { 0: 'Book: ', 1: { type: 'CurrentUser' } } };
  const properties = { option_display_expression: text, placeholder: text };
  json.child_by_path('mobile_views.home.elements.pick').set({
    id: 'pick',
    type: 'Dropdown',
    properties,
  });
  const names = ['option_display_expression', 'placeholder'] as const;
  expect(
    names.map((name) => {
      // The first entry is plain text. The second is the nested expression that is asked about.
      const [, inner] = (find('pick').property(name) as TextExpression).entries().to_array();
      return inner && find('pick').use_injected_datasource(inner);
    }),
  ).toEqual([true, false]);
});

test('a reusable element is set up in the panel of its root', () => {
  json.child_by_path('element_definitions.card').set({
    id: 'card',
    name: 'Card',
    type: 'CustomDefinition',
    elements: {},
    properties: { custom_element_platform: 'mobile', element_type: 'Popup', page_folder: 'old' },
  });
  json.child_by_path('settings.client_safe.page_folders').set({ old: 'Old things' });
  const root = appquery.by_id('card') as EditedElement;
  const row = (name: string) => root.fields().find((field) => field.name === name);
  expect(row('element_type')?.set).toMatchObject({ given: [{ Sheet: 'Sheet' }] });
  expect(row('page_folder')?.set).toMatchObject({ given: [{ old: 'Old things' }] });
  const { element_type, page_folder, max_width } = root.get_field_metadata() ?? {};
  // `Popup` is refused for a reusable element on the mobile platform, while the folder passes
  // because the settings know it.
  expect([element_type?.validate?.(root), page_folder?.validate?.(root)]).toEqual([false, true]);

  // Only the older layout stretches pages by percents.
  const is_shown = (property: string) => {
    root.json.child('properties').child(property).set(true);
    return max_width?.condition?.(root);
  };
  expect(['use_max_width', 'new_responsive', 'fixed_width'].map(is_shown)).toEqual([
    ...[false, true, false],
  ]);

  // Drops what was told so far, so that the next check sees just the effect of the click.
  host.told();
  row('delete_custom_definition')?.click_cb?.();
  expect(host.told()).toEqual([['ask', 'Delete reusable element Card?'], ['commit']]);
  expect(app().json.child('element_definitions').child('card').exists()).toBe(false);
});

test('a time is not asked for its date format, nor a web page for its icon', () => {
  // Puts a date input at `place` and returns which of the listed fields its panel shows, with
  // `bad` before those whose present value is refused.
  const offered = (place: string, input_type: string) => {
    json.child_by_path(`${place}.elements.when`).set({
      id: 'when',
      type: 'DateInput',
      properties: { input_type, picker_style: 'label' },
    });
    // A field without a condition counts as shown, and one without a validator as valid, because
    // both comparisons are with `false` itself.
    const metadata = Object.entries(find('when').get_field_metadata() ?? {});
    const names = ['input_type', 'date_format', 'clock_type', 'min_hour', 'accent_color', 'icon'];
    return metadata
      .filter(
        ([name, { condition }]) => names.includes(name) && condition?.(find('when')) !== false,
      )
      .map(([name, { validate }]) => (validate?.(find('when')) === false ? `bad ${name}` : name));
  };
  // `clock_type` is shown for a time, and refused because the stored input does not set it.
  expect(offered('mobile_views.home', 'time')).toEqual([
    ...['input_type', 'bad clock_type', 'accent_color'],
  ]);
  expect(offered('mobile_views.home', 'date_time')[0]).toBe('bad input_type');
});

test('a login takes what its service asks for', () => {
  const login = new Oauth2({ auth_url_params: { t: { key: 'tenant', value: 'main' } } } as never);
  class Social extends Service {
    override authenticator = login as never;
  }
  // The name used here is what an action stores as `oauth_provider`, and it links the action to
  // the service.
  register_plugin('social', { cls: Social });
  issues('PageLoaded', {}, ['OAuthLogin', { oauth_provider: 'social' }], ['OAuthLogin']);
  const asked = [...(app().event('tap')?.actions() ?? [])].map((action) =>
    action.A.fields?.(action).map(({ name }) => name),
  );
  // The extra field is named after the entry `t`, not after its `key`. Until a provider is chosen
  // there is nothing to add.
  expect(asked).toEqual([['oauth_provider', 't'], ['oauth_provider']]);
});

test('a view shows the weights that a font has files for', () => {
  const files = { regular: 'a.ttf', italic: 'b.ttf', '700italic': 'c.ttf', '300': 'd.ttf' };
  const design_tab = { get_root: () => find('home') };
  Object.assign(or_throw(), { font_catalogue: [{ family: 'Lato', files }], design_tab });
  // `regular` counts as 400. The italic files add no weight, so 700, present just as an italic, is
  // not offered.
  expect(fontWeights('Lato')).toEqual(['300', '400']);
  // A family that is not in the catalogue gets all nine weights.
  expect(fontWeights('Other')).toHaveLength(9);
});

test('who leads to a page is offered pages, and what their addresses take', () => {
  const shop = app().new_page('Shop');
  issues('PageLoaded', {}, ['ChangePage'], ['WebBrowserLogin'], ['MobileNavigateToTab']);
  const panels = [...(app().event('tap')?.actions() ?? [])].map((action) => {
    const [target, ...more] = action.A.fields?.(action) ?? [];
    const set: AuthorValue = target?.set;
    return [set?.given[0], more.length];
  });
  // The view `home` is not offered as a page. The tab action has nothing to offer because this app
  // has no tab bar.
  expect(panels).toEqual([
    [{ [shop]: 'Shop' }, 3],
    [{ [shop]: 'Shop' }, 2],
    [{}, 0],
  ]);
});

test('the panel of a view gives it bars and takes them, each in one step', () => {
  const view = find('home');
  // Looks the row up anew for every change and goes through its callback, as the panel does.
  const set = (name: string, value: boolean) =>
    view
      .fields()
      .find((row) => row.name === name)
      ?.change_cb?.(value);
  // The `default` of each row reflects whether the bar or the tab exists at that moment.
  const rows = () =>
    ['show_app_bar', 'include_as_tab_item'].map(
      (name) => view.fields().find((row) => row.name === name)?.default,
    );
  expect(rows()).toEqual([true, false]);
  set('show_app_bar', false);
  set('include_as_tab_item', true);
  expect(rows()).toEqual([false, true]);
  set('show_app_bar', true);
  set('include_as_tab_item', false);
  expect(rows()).toEqual([true, false]);
  // Four changes give four commits, so each change is one step for the author. Other messages are
  // filtered out first.
  expect(host.told().filter(([name]) => name === 'commit')).toHaveLength(4);
});

test('a new data type never takes the place of another one', () => {
  const before = stored('user_types');
  for (const name of ['Book', 'User', '本', '船']) add_type(name);
  const made = (display: string) => ({ display, fields: {} });
  // `book` is taken by the fixture, so the new type becomes `book2`. `user` is not free either,
  // although the fixture does not define it. Names without Latin letters fall back to `type`, and
  // the second of them to `type2`. Spreading `before` checks that the existing types are
  // untouched.
  expect(stored('user_types')).toEqual({
    ...before,
    book2: made('Book'),
    user2: made('User'),
    type: made('本'),
    type2: made('船'),
  });
});
