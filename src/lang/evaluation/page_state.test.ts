/*
 * Tests what page data gives to expressions, mostly in a small phone app that `show` opens with
 * one view and one text. Some tests change a state or move a fake clock and compare the
 * evaluations that follow; others read data by name and expect a value or an error. The later
 * tables share a stubbed library, whose answers are chosen so that a wrongly passed argument shows
 * in the result.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { text, value } from '../../../example/app/stored_forms';
import { open_view, open_world, show_element, source } from '../../../test/world';

// Has to run before the imports, since page_data settles on the form of page_width while it loads.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import type { ElementInstance } from '@/core/element_instance';
import type { EvalContext } from '@/lang/contracts/context';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { Box, wait_for_updates } from '@/u/shared/async/autorun';
import { MakeKey, throw_not_ready } from '@/u/shared/async/k_async';
import { evaluate_property, on_property_change } from './element_eval';
import { evaluate } from './expression_eval';
import { get_basic_datasources, get_page_data, get_page_data_names } from './page_state';

const width = value('PageData', { name: 'Current Page Width' });
/**
 * Compares the end of the width's chain with 360: 320 turns the state on, 375 and 390 don't.
 */
const is_narrow = { ...width, next: { type: 'Message', name: 'less_than', args: 360 } };
const told_width = {
  id: 'home_width',
  type: 'Text',
  properties: { text: text('This view is ', width, ' wide') },
  states: {
    0: {
      name: 'the view is narrow',
      condition: is_narrow,
      properties: { text: 'Turn the phone to see more' },
    },
  },
};
const home = {
  id: 'home',
  name: 'Home',
  type: 'Page',
  is_mobile_view: true,
  properties: { title: 'Reading list' },
  elements: { home_width: told_width },
};

const definitions = {
  'Element:Page': { field_names: { title: {} } },
  'Element:Text': { field_names: { text: {}, font_color: {} } },
};

/** An app on a phone, as it shows one element of its first view. */
function show(id: string, lib?: object) {
  const app = open_world({ app: { mobile_views: { home } }, definitions, lib });
  const view = show_element(app.element(id)?.root() as GenericElement);
  const instance = view.children.find((child) => child.element_id() === id) as ElementInstance;
  return { app, view, instance };
}

test('a text follows the width of its view, and a condition on it', async () => {
  const { view, instance } = show('home_width');
  const texts: string[] = [];
  view.state('current_width', 390);
  on_property_change(instance, 'text', (text) => texts.push(text));
  for (const width of [844, 320, 375]) {
    view.state('current_width', width);
    // Changes reach listeners in a later update, so the text is compared only after that has run.
    await new Promise<void>((resolve) => wait_for_updates(resolve));
    expect(texts.at(-1)).toBe(evaluate_property(instance, 'text'));
  }
  // Four texts for three changes: the first comes from registering the listener, at 390.
  expect(texts).toEqual([
    'This view is 390 wide',
    'This view is 844 wide',
    'Turn the phone to see more',
    'This view is 375 wide',
  ]);
});

test('all that is evaluated in one context sees the same moment', () => {
  vi.useFakeTimers();
  const now = { '%x': 'PageData', '%p': { '%nm': 'Current Date/Time' } };
  const moment = (context: EvalContext) => {
    // Each call moves the clock on by a second, so an equal result proves that the moment was
    // kept.
    vi.advanceTimersByTime(1000);
    return evaluate(now, context)[0];
  };
  const [one, other] = [show('home_width'), show('home_width')].map(({ instance }) =>
    instance.prop_eval_context(),
  ) as [EvalContext, EvalContext];
  const first = moment(one);
  expect(first).toBeInstanceOf(Date);
  expect(moment(one)).toEqual(first);
  // The first call came at second 1 and this one, the third, at second 3; hence 2000 although
  // `one` was asked in between.
  expect(moment(other).getTime()).toBe(first.getTime() + 2000);
  expect(moment(one)).toEqual(first);
  vi.useRealTimers();
});

test('at midnight what is of today is worked out again', async () => {
  vi.useFakeTimers({ now: new Date(2026, 11, 24, 23, 50) });
  // Makes the imports below load anew under the fake clock, and both from the same fresh set of
  // modules.
  vi.resetModules();
  const { read_today } = await import('./today');
  const { autorun } = await import('@/u/shared/async/autorun');
  const days: number[] = [];
  autorun(() => {
    read_today();
    days.push(new Date().getDate());
  });
  await vi.advanceTimersByTimeAsync(9 * 60_000);
  expect(days).toEqual([24]);
  // Goes from 23:59 on the 24th to 23:59 on the 25th, so exactly one midnight passes.
  await vi.advanceTimersByTimeAsync(24 * 60 * 60_000);
  expect(days).toEqual([24, 25]);
  vi.useRealTimers();
});

test('each evaluation of a property has its own moment, but for one that waits for data', async () => {
  vi.useFakeTimers();
  const key = MakeKey(null, 'loading');
  const change = Box(0);
  const moments: number[] = [];
  const Moment = source('text', (_properties, context) => {
    change();
    // Noted before the wait is thrown, so that unfinished runs leave their moment in the list too.
    moments.push(get_page_data('Current Date/Time', context).getTime());
    if (!key.is_turned()) throw_not_ready(key);
    return String(moments.length);
  });
  const page = open_view(
    { told: { type: 'Text', properties: { text: { type: 'Moment' } } } },
    { sources: { Moment } },
  );
  on_property_change(page.children[0] as ElementInstance, 'text', () => {});
  for (const go_on of [() => change(1), () => key.turn(), () => change(2), () => change(3)]) {
    await vi.advanceTimersByTimeAsync(1000);
    go_on();
    await vi.advanceTimersByTimeAsync(0);
  }
  vi.useRealTimers();
  const [first = 0] = moments;
  const all = new Set(moments.map((moment) => moment - first));
  // The runs at 0, 1000 and 2000 ms share moment 0, because the property was still waiting for the
  // key; the changes at 3000 and 4000 each start a new evaluation. The set drops repeats, so the
  // number of runs is left open.
  expect([...all]).toEqual([0, 3000, 4000]);
});

const location = {
  get_page: () => 'Home',
  // Gives the expected address only when the flag is passed on.
  get_server_base: ({ canonicalizeLiveVersion }: AuthorValue) =>
    canonicalizeLiveVersion ? 'https://example.test' : 'https://example.test/live.2',
  is_online: () => false,
};
/**
 * Answers the opposite of `entirely`, so the two 'Page Loaded' rows would fail if their flags were
 * swapped.
 */
const element = { page_done_loading: (_page: unknown, entirely: boolean) => !entirely };
const lib = { location, element, app_version: () => 'live.2' };

// The table of errors below calls get_page_data without `show`, yet its page name row needs an
// open app with a location.
beforeEach(() => void show('home_width', lib));

test.each<[string, AuthorValue]>([
  ['Website Home', 'https://example.test'],
  ['Current Page Name', 'Home'],
  ['Current View Title', 'Reading list'],
  ['Page Loaded Above Fold', true],
  ['Page Loaded (Entire)', false],
  ['AppIsTest', false],
  ['IsOffline', true],
  ['Current Page Scrolling Position', 0],
  ['Is Reset Password Token Valid', null],
])('%s', (name, value) => {
  const { instance } = show('home_width', lib);
  expect(get_page_data(name, instance.prop_eval_context())).toBe(value);
});

test.each<[string, EvalContext, RegExp]>([
  ['constructor', {}, /^unrecognized: constructor$/],
  ['This Url', { is_api: true }, /^calling a PageData datasource in API invalid: This Url$/],
  ['AppVersion', { in_pageservice: true }, /^Datasource not allowed in page$/],
  ['Current Page Name', { datasources: { page_name: () => 'Shop' } }, /^PAGE DISCREPANCY$/],
])('%s can not be had everywhere', (name, context, problem) => {
  expect(() => get_page_data(name, context)).toThrow(problem);
});

test('the current user is a thing of the database from runtime version 23 on', () => {
  const thing = { name: 'Ann' };
  const user = { _id: () => '1x2' };
  // Everything but the version stays the same, so 22 and 23 mark the two sides of the limit.
  const user_of = (version: number) => {
    const { app } = show('home_width', {
      current_user: () => user,
      db_instance: () => ({ get: (id: string) => (id === '1x2' ? thing : null) }),
      kestro_version: () => version,
    });
    const root = app.element('home') as AuthorValue;
    return get_basic_datasources(root).current_user?.();
  };
  expect(user_of(22)).toBe(user);
  expect(user_of(23)).toBe(thing);
});

test('an expression is offered what it may use', () => {
  const { instance } = show('home_width');
  const names = (owner_type: string) =>
    get_page_data_names({ owner_type, owner_node: instance.element });
  // As many as the table has entries with in_api; another such entry changes this number.
  expect(names('BackendWorkflow')).toHaveLength(6);
  expect(names('Element')).toContain('Current View Title');
  // The element is the same as above: the owner's type alone withholds the title.
  expect(names('Workflow')).not.toContain('Current View Title');
  expect(names('Element')).not.toContain('Can Update Via Refresh');
});
