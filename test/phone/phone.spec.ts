/*
 * Runs the built bundles on a simulated phone, and checks what they draw, report and answer.
 * Except for the test of the native projects, each test hands a bundle's text to the `open`
 * fixture, often with app data from the test's server, and gets a phone. The app goes on working
 * after `open` returns, so most results are polled from the phone's texts, frames and reports.
 * Some tests put a script before or after the bundle to watch the app from within, and some reach
 * into it through `lib()`.
 */
import { execFile } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { promisify } from 'node:util';
import { definition as reading_list } from '../../example/app/definition.ts';
import * as app from '../../example/app/index.ts';
import { text, value } from '../../example/app/stored_forms.ts';
import { definition as element_types } from '../../example/elements/definition.ts';
import * as elements from '../../example/elements/index.ts';
import type { AppData } from '../../src/mobile/app_data.ts';
import { test as base, expect } from '../fixtures.ts';
import { open_on_phone, type Phone } from '../phone.ts';
import { Device } from '../phone_device.ts';
import type { Drawn } from '../phone_layout.ts';
import { from_back_to_front, what_is_covered } from '../phone_screen.ts';
import { element, group, serve, view, while_it } from '../views.ts';

const systems = ['android', 'ios'] as const;
/**
 * Reads what a build has left in `dist`, relative to the working directory, so a change to the app
 * is only seen here after building again.
 */
const read_bundle = (system: (typeof systems)[number] = 'android') =>
  readFile(`dist/${system}.js`, 'utf8');

/** An app on a phone, which is switched off at the end. Without data it is the example's. */
const test = base.extend<{ open(bundle: string, data?: AppData, device?: Device): Phone }>({
  // Asks for the server without using it, so that it is there before the first phone and is
  // stopped only after the phones have been switched off.
  open: async ({ server: _ }, use) => {
    const phones: Phone[] = [];
    await use((bundle, data, device) => {
      // Without data this stays undefined, and the bundle opens with what it brings along.
      const properties = data && {
        originallyBundledAppData: data,
        originallyBundledMetadata: { timestamp: 1 },
        runtimeVersion: '1',
      };
      const phone = open_on_phone(bundle, properties, device);
      phones.push(phone);
      return phone;
    });
    // Runs after the test's body, also when that has failed, and covers every phone that the test
    // has opened.
    for (const phone of phones) phone.switch_off();
  },
});

/** This property of all that is on the screen. */
const shown = (phone: Phone, name: string) =>
  [...phone.frames().keys()].map(({ props }) => props[name]);

for (const system of systems) {
  test(`the bundle for ${system} opens on the first view, and nothing is reported`, async ({
    open,
  }) => {
    const phone = open(await read_bundle(system));
    await expect.poll(() => phone.view()).toBe('Home');
    expect(phone.reports).toEqual([]);
  });
}

/** Reports when the library for animations runs. */
const tell_of_animations = `(() => {
  const modules = __turboModuleProxy;
  globalThis.__turboModuleProxy = (name) => {
    const view = globalThis.Lib?.()?.native_bridge.currentView?.element.name();
    if (name === 'ReanimatedModule') nativeLoggingHook('Animations at ' + view, 2);
    return modules(name);
  };
})();`;

test('no first view waits for the library for animations, which comes after it', async ({
  open,
}) => {
  // The script has to stand before the bundle, or modules could be fetched before the lookup is
  // wrapped. It reports the view that is current at that moment, so a library that ran too early
  // would give 'Animations at undefined'.
  const phone = open(tell_of_animations + (await read_bundle()), undefined, new Device());
  await expect.poll(() => phone.reports).toContain('Animations at Home');
  // The module may be looked up more than once, which repeats the same words. A second, different
  // report would mean an early run or a failure.
  expect(new Set(phone.reports).size).toBe(1);
});

test('who taps before this library has run is answered, and once', async ({ open, server }) => {
  const count = { name: 'custom.count_' };
  const counted = value('GetElement', { element_id: 'first' }, count);
  // Adds to the count instead of setting a fixed number, so that a tap answered twice would show
  // as 2.
  const one_more = value('GetElement', { element_id: 'first' }, count, { name: 'plus', args: 1 });
  const properties = { element_id: 'first', custom_state: 'custom.count_', value: one_more };
  const tapped = {
    id: 'tapped',
    type: 'ButtonClicked',
    properties: { element_id: 'buy' },
    actions: { 0: { id: 'count', type: 'SetCustomState', properties } },
  };
  const first = view(
    'first',
    {},
    {
      custom_states: { count_: { display: 'count', value: 'number', default_val: 0 } },
      elements: [
        element('Button', 'buy', { text: 'Buy' }),
        element('Text', 'bought', { text: text('Bought: ', counted) }),
      ],
      workflows: [tapped],
    },
  );
  const phone = open(
    tell_of_animations + (await read_bundle()),
    serve(server, { views: [first] }),
    new Device(),
  );
  const bought = () => phone.texts.filter((each) => each.startsWith('Bought'));
  // Looks again after each turn of the event loop. A poll with longer pauses might find the button
  // only after the library has run, and the tap would no longer be an early one.
  while (!phone.texts.includes('Buy')) await new Promise((resolve) => setImmediate(resolve));
  phone.tap('Buy');
  // Proves that the tap came in time: the library has not been asked for yet.
  expect(phone.reports).toEqual([]);
  await expect.poll(() => phone.reports).toContain('Animations at first');
  // The texts keep what was drawn earlier, so the whole list shows that the count went from 0 to 1
  // and no further.
  await expect.poll(bought).toEqual(['Bought: 0', 'Bought: 1']);
});

test('a view makes way for a keyboard that came up before anything could move', async ({
  open,
  server,
}) => {
  const device = new Device();
  const typed = view(
    'typed',
    { view_type: 'not_scrollable' },
    { elements: [element('Input', 'a')] },
  );
  const phone = open(await read_bundle(), serve(server, { views: [typed] }), device);
  // Polls every 5 milliseconds, to send the keyboard as soon as possible after the view is there.
  await expect.poll(() => phone.view(), { intervals: [5] }).toBe('typed');
  device.emit('KeyboardController::keyboardWillShow', { height: 301, duration: 250 });
  // Not each change is announced.
  device.emit('KeyboardController::keyboardDidShow', { height: 302, duration: 0 });
  // The two events differ by 1 so that this can tell them apart: 302 comes only from the second,
  // without which the view would stay at 301.
  await expect.poll(() => shown(phone, 'paddingBottom')).toContain(302);
});

test('what moves does so on a thread of its own, and stays where it has come to rest', async ({
  open,
  server,
}) => {
  const is_blue = value('GetElement', { element_id: 'first' }, { name: 'custom.blue_' });
  const linear = { duration: 100, fn: 'linear' };
  // When the state turns true, the colour goes from red to blue and the left margin to 100, both
  // within 100 milliseconds. One is a colour and one a length.
  const card = group(
    'card',
    50,
    { background_style: 'bgcolor', bgcolor: '#ff0000' },
    {
      transitions: { background_style: linear, margin_left: linear },
      states: {
        0: { condition: is_blue, properties: { bgcolor: '#0000ff', margin_left: 100 } },
      },
    },
  );
  const custom_states = { blue_: { id: 'blue_', display: 'blue', value: 'boolean' } };
  const elements = [card, element('Input', 'note')];
  const tab = element('TabItem', 'tab', { target_view: 'first', text: 'First' });
  const app = {
    views: [view('first', {}, { custom_states, elements }), view('second')],
    settings: { global_tab_bar: 'bar' },
    global_elements: [element('TabBar', 'bar', {}, { elements: [tab] })],
  };
  const phone = open(await read_bundle(), serve(server, app), new Device(10));
  // Colours reach the phone as signed 32-bit numbers with the opacity in the highest byte. `| 0`
  // turns 0xffff0000 into -65536 and 0xff0000ff into -16776961.
  const [red, blue] = [0xffff0000, 0xff0000ff].map((color) => color | 0);
  await expect.poll(() => phone.view()).toBe('first');
  await expect.poll(() => shown(phone, 'backgroundColor')).toContain(red);
  // Sets the state directly, as a workflow would otherwise be needed for it. The condition on the
  // card follows from it.
  phone.lib().native_bridge.currentView.state('custom.blue_', true);
  await expect.poll(() => shown(phone, 'backgroundColor')).toContain(blue);
  await expect.poll(() => shown(phone, 'marginLeft')).toContain(100);
  // By then the phone has left it to the app to draw the card there.
  await new Promise((resolve) => setTimeout(resolve, 1500));
  // Not polled: a card that jumped back to red after its animation must fail here, and not get
  // time to recover.
  expect(shown(phone, 'backgroundColor')).toContain(blue);
  expect(shown(phone, 'marginLeft')).toContain(100);

  phone.move_keyboard(300);
  await expect.poll(() => shown(phone, 'marginBottom')).toContain(300);
  // The room has to be given back too. A margin that stayed would leave a gap where the keyboard
  // was.
  phone.move_keyboard(0);
  await expect.poll(() => shown(phone, 'marginBottom')).not.toContain(300);

  phone.open_view('second');
  // What lies behind the opened view must take no touches, and must be hidden from screen readers
  // as well. Going back has to undo both, or the first view would look right but stay dead.
  await expect.poll(() => shown(phone, 'pointerEvents')).toContain('none');
  expect(shown(phone, 'importantForAccessibility')).toContain('no-hide-descendants');
  phone.lib().native_bridge.currentView.message('go_back');
  await expect.poll(() => shown(phone, 'pointerEvents')).not.toContain('none');
  expect(shown(phone, 'importantForAccessibility')).not.toContain('no-hide-descendants');
  expect(phone.reports).toEqual([]);
});

test("a date picker keeps the date that somebody turns to, while the input's words change", async ({
  open,
  server,
}) => {
  const device = new Device();
  const opened: number[] = [];
  // Does nothing until the picker is opened, when it becomes the function that settles the
  // picker's promise. So the picker stays open for as long as the test wants.
  let choose = (_answer: object) => {};
  // Stands in for the native date picker, and notes the value of each opening in `opened`.
  device.own.RNCDatePicker = {
    open({ value }: { value: number }) {
      opened.push(value);
      return new Promise((answer) => {
        choose = answer;
      });
    },
  };
  const seats = value('GetElement', { element_id: 'first' }, { name: 'custom.seats_' });
  const placeholder = text('Book one of ', seats);
  const first = view(
    'first',
    {},
    {
      custom_states: { seats_: { display: 'seats', value: 'number', default_val: 9 } },
      elements: [element('DateInput', 'day', { input_type: 'date', placeholder })],
    },
  );
  const phone = open(await read_bundle(), serve(server, { views: [first] }), device);
  // Tries again until the tap succeeds, since the words may not be drawn yet.
  await expect(async () => phone.tap('Book one of 9')).toPass();
  await expect.poll(() => opened).toHaveLength(1);
  // Changes the placeholder while the picker is open, so the input is drawn anew with a choice
  // still to come.
  phone.lib().native_bridge.currentView.state('custom.seats_', 8);
  await expect.poll(() => phone.texts).toContain('Book one of 8');
  // `Date.UTC` counts months from 0, so 4 is May.
  choose({ action: 'dateSetAction', timestamp: Date.UTC(2027, 4, 6, 12), utcOffset: 0 });
  await expect.poll(() => phone.texts.at(-1)).toContain('2027');
  // A second opening would have started from the old value and lost the date that somebody had
  // turned to.
  expect(opened).toHaveLength(1);
  expect(phone.reports).toEqual([]);
});

test('a tap is answered, also that of a screen reader, and in a window that the system has made anew', async ({
  open,
  server,
}) => {
  // Makes a workflow that answers a tap on one element by showing another. That a tap was answered
  // can then be read from the phone's texts.
  const on = (id: string, shown: string) => ({
    id,
    type: 'ButtonClicked',
    properties: { element_id: id },
    actions: { 0: { id: shown, type: 'ShowElement', properties: { element_id: shown } } },
  });
  // Uses the words as the id too, so `on` can name the text it shows by what is read on the
  // screen.
  const hidden = (text: string) => element('Text', text, { text, is_visible: false });
  // The card holds a button of its own, and a text that changes while it is pressed. Both lie
  // inside something that answers taps itself, where an answer could go to the wrong element or to
  // two.
  const elements = [
    element(
      'Group',
      'card',
      { container_layout: 'column' },
      {
        elements: [
          element(
            'Text',
            'a',
            { text: 'Card' },
            { states: while_it('is_pressed', { opacity: 50 }) },
          ),
          element('Button', 'b', { text: 'Inner' }),
        ],
      },
    ),
    element('Button', 'button', { text: 'Button' }),
    element('Button', 'off', { text: 'Off', button_disabled: true }),
    ...['card tapped', 'inner tapped', 'tapped'].map(hidden),
  ];
  const workflows = [
    on('card', 'card tapped'),
    on('b', 'inner tapped'),
    on('button', 'tapped'),
    on('off', 'tapped'),
  ];
  const phone = open(
    await read_bundle(),
    serve(server, {
      views: [view('first', {}, { elements, workflows })],
    }),
  );
  const drawn = () => phone.texts.filter((text) => text.endsWith('tapped'));
  await expect.poll(() => phone.texts).toContain('Button');
  // Elements without such a state are left out. What remains has to be the one button that is
  // disabled, so the enabled ones must not claim anything.
  const told = shown(phone, 'accessibilityState').filter(Boolean);
  expect(told).toEqual([expect.objectContaining({ disabled: true })]);
  phone.press('Inner');
  // The whole list is compared: 'card tapped' would be in it if the press on the inner button had
  // reached the card as well.
  await expect.poll(drawn).toEqual(['inner tapped']);
  phone.press('Card');
  await expect.poll(drawn).toEqual(['inner tapped', 'card tapped']);
  // Taps have to work in the new window too. The tap is tried again, as the window may need a
  // moment until it has its content.
  phone.renew_window();
  await expect(async () => phone.tap('Button')).toPass();
  await expect.poll(drawn).toContain('tapped');
  expect(phone.reports).toEqual([]);
});

test.describe('on a phone, with the data of its server, all has its place in', () => {
  // The example has no key for maps.
  const maps = [expect.stringContaining('Missing Google Maps key')];
  // Each row gives the test's name, the bundle's system, the module that makes the app data for
  // the server's address, the definition whose views are opened, and the reports expected at the
  // end.
  for (const [name, system, { appData }, { mobile_views = {} }, reports] of [
    ['the reading list', 'android', app, reading_list, []],
    ['the reading list, on an iPhone', 'ios', app, reading_list, []],
    ['the views of the element types', 'android', elements, element_types, maps],
    ['the views of the element types, on an iPhone', 'ios', elements, element_types, maps],
  ] as const) {
    test(name, async ({ open, server }) => {
      const phone = open(await read_bundle(system), appData(server.url));
      await expect.poll(() => phone.view()).toBeTruthy();
      // Opens the views one by one in the same app, and waits for each to become the current one.
      // A report from any of them stays until the check at the end.
      for (const [id, view] of Object.entries(mobile_views)) {
        phone.open_view(id);
        await expect.poll(() => phone.view()).toBe(view.name);
      }
      // This title comes with the server's data. Measuring before it is drawn would check views
      // that are still empty.
      await expect.poll(() => phone.texts).toContain('Around the World in Eighty Days');
      await expect.poll(() => phone.what_sticks_out()).toEqual([]);
      expect(what_is_covered(phone.screen())).toEqual([]);
      // Compares the complete list, so one new report in any view fails the test. An expected
      // report has to be added to the row above.
      expect(phone.reports).toEqual(reports);
    });
  }
});

test('a picture or gradient behind an element is seen within coloured ones', async ({
  open,
  server,
}) => {
  const gradient = {
    background_style: 'gradient',
    background_gradient_from: '#00ff00',
    background_gradient_to: '#0000ff',
  };
  const picture = { background_style: 'image', background_color_if_empty_image: '#00ff00' };
  // Its code draws nothing, so what is seen of this plugin's element is the background that the
  // app puts behind it.
  const rating = {
    ...{ display: 'Rating', platform_type: 'mobile', add_is_visible: true },
    code: { rn_component: { fn: 'function() { return null; }' } },
  };
  const card = group(
    'card',
    90,
    { background_style: 'bgcolor', bgcolor: '#ff0000' },
    {
      elements: [
        group('banner', 20, gradient),
        group('photo', 20, picture),
        element('stars-rating', 'rating', gradient),
      ],
    },
  );
  const app = {
    views: [view('first', {}, { elements: [card] })],
    plugins: { stars: { human: 'Stars', plugin_elements: { rating } } },
  };
  const phone = open(await read_bundle(), serve(server, app));
  // A background is drawn as a layer of order -1. Such a layer must stay within its own element,
  // or it would sink behind the red of the card and not be seen.
  const layers = () => shown(phone, 'zIndex').filter((order) => order === -1);
  // One layer each for the banner, the photo and the rating. The card has a plain colour and needs
  // none.
  await expect.poll(layers).toHaveLength(3);
  expect(what_is_covered(phone.screen())).toEqual([]);
});

test('a field keeps its focus and its words when what it stands in looks different, or is asked whether it is pressed', async ({
  open,
  server,
}) => {
  const is_open = value('GetElement', { element_id: 'first' }, { name: 'custom.open_' });
  const states = { 0: { condition: is_open, properties: { opacity: 100 } } };
  const pale = { opacity: 50 };
  // Half opaque at first, and fully so once the view's state `open_` is true. The group `line`
  // around it changes in the same way, so both the field and what it stands in look different.
  const note = element('Input', 'note', pale, { states });
  const elements = [
    group('form', 50, {}, { elements: [group('line', 50, pale, { states, elements: [note] })] }),
  ];
  const custom_states = { open_: { id: 'open_', display: 'open', value: 'boolean' } };
  const phone = open(
    await read_bundle(),
    serve(server, { views: [view('first', {}, { custom_states, elements })] }),
  );
  /** The field, and all that it stands in. A phone takes the focus from what comes to stand elsewhere. */
  const place = () => {
    const views = from_back_to_front(phone.screen());
    const tags: number[] = [];
    let at: Drawn | undefined = [...views.keys()].find(({ view }) => view === 'AndroidTextInput');
    // `views` gives for each drawn view the one that it stands in. The walk goes from the field to
    // the outermost view and gathers their tags, so an added, removed or replaced view changes the
    // list.
    for (; at; at = views.get(at)) tags.push(at.tag);
    return tags;
  };
  const opacities = () => shown(phone, 'opacity').filter((opacity) => opacity === 0.5);
  await expect.poll(opacities).toHaveLength(2);
  const at_first = place();
  const first = phone.lib().native_bridge.currentView;
  first.state('custom.open_', true);
  await expect.poll(opacities).toEqual([]);
  // A wrapper that was there only while the opacity is below 100 would be missing now, and the
  // field would have been moved to another parent.
  expect(place()).toEqual(at_first);

  const [form] = first.children;
  // Asks the form, then the line in it, to follow whether they are pressed. That may need another
  // kind of view around the field, which must not be put in only now.
  form.state('run_on_is_pressed', true);
  form.children[0].state('run_on_is_pressed', true);
  first.state('custom.open_', false);
  // Back at half opacity, with the two now being watched, the field must still have the very same
  // parents.
  await expect.poll(opacities).toHaveLength(2);
  expect(place()).toEqual(at_first);
});

test('a view has the status bar that its author wants, and a deleted one opens nothing', async ({
  open,
  server,
}) => {
  const app = { views: [view('with'), view('without', { show_status_bar: false })] };
  const phone = open(await read_bundle(), serve(server, app));
  // Gives one entry for each screen on the phone, in the order of the frames, so the list also
  // tells how many views are open.
  const hidden_bars = () =>
    [...phone.frames().keys()]
      .filter((drawn) => drawn.view === 'RNSScreen')
      .map(({ props }) => props.statusBarHidden);
  await expect.poll(() => phone.view()).toBe('with');
  expect(hidden_bars()).toEqual([false]);
  phone.open_view('without');
  // The first view stays below the second with its own setting, and so both are listed.
  await expect.poll(hidden_bars).toEqual([false, true]);
  phone.open_view('deleted');
  await expect.poll(() => phone.reports).toEqual([expect.stringContaining('was deleted')]);
  // The failed opening must not leave an empty screen behind; a third entry here would be one.
  expect(hidden_bars()).toHaveLength(2);
});

test('a plugin draws itself with React Native, and finds the packages of phones', async ({
  open,
  server,
}) => {
  // The code is a string, as in stored app data, and runs within the app. It touches each library,
  // because a package may fail only when it is asked for. Only failures about a native module are
  // counted, and the text that it draws holds the number and the names.
  const fn = `function(props) {
    const { libraries } = props.context;
    const names = Object.keys(libraries);
    const failed = names.filter((name) => {
      try {
        return !libraries[name];
      } catch (failure) {
        return failure.message.includes('native module');
      }
    });
    const { createElement } = libraries.react;
    return createElement(ReactNative.Text, {}, names.length + ' packages, without ' + failed);
  }`;
  // Reads the same missing package without catching the failure, so that this element breaks while
  // the first one goes on.
  const careless = "function(props) { return props.context.libraries['expo-updates'].name; }";
  const rating = { display: 'Rating', platform_type: 'mobile', add_is_visible: true };
  const stars = {
    human: 'Stars',
    plugin_elements: {
      rating: { ...rating, code: { rn_component: { fn } } },
      careless: { ...rating, display: 'Careless', code: { rn_component: { fn: careless } } },
    },
  };
  const elements = [element('stars-rating', 'a'), element('stars-careless', 'b')];
  const app = {
    views: [view('with', {}, { elements })],
    plugins: { stars },
  };
  // The library's push service hears of new device tokens from a part that nobody names.
  const tell = `(() => {
    const { modules } = expo;
    const get = (_, name) => {
      if (name === 'NotificationsServerRegistrationModule') nativeLoggingHook('Follows tokens', 2);
      return modules[name];
    };
    expo.modules = new Proxy({}, { get });
  })();`;
  // The script swaps `expo.modules` for a proxy, and has to do so before the bundle reads any
  // module from it.
  const phone = open(tell + (await read_bundle()), serve(server, app));
  // What a phone was built without fails for the plugin that asks, which can do without.
  await expect.poll(() => phone.texts).toContain('56 packages, without expo-updates');
  // Shows that the registration module was really asked for, though no code names the part that
  // does it.
  expect(phone.reports).toContain('Follows tokens');
  // The number above is the count of packages handed to plugins, so it changes with that list.
  // This report has to name the failing element, its plugin and the cause.
  await expect
    .poll(() => phone.reports)
    .toContainEqual(
      expect.stringMatching(/^'Element b .*Careless.*Cannot find native module .*ExpoUpdates/s),
    );
  // The first plugin caught its failure itself, so nothing may be reported for it.
  expect(phone.reports.join()).not.toContain('Element a');
});

test('what a plugin has changed is drawn, also when it fails right after that', async ({
  open,
  server,
}) => {
  // The timer makes both steps run outside of React's own drawing. The state is published and the
  // error thrown in one go, so the change must not depend on the callback ending well. `void`
  // keeps the timer from being returned by the effect, from which React expects a cleanup function
  // or nothing.
  const fn = `function(props) {
    const { createElement, useEffect } = props.context.libraries.react;
    useEffect(() => void setTimeout(() => {
      props.instance.publishState('stars', 4);
      throw new Error('No stars');
    }), []);
    return createElement(ReactNative.Text, {}, 'Stars');
  }`;
  const rating = {
    display: 'Rating',
    platform_type: 'mobile',
    add_is_visible: true,
    states: { stars: { name: 'stars', caption: 'stars', value: 'number' } },
    code: { rn_component: { fn } },
  };
  // Reads the plugin's state `stars` from outside, as another element of the view would.
  const given = value('GetElement', { element_id: 'a' }, { name: 'get_stars' });
  const elements = [
    element('stars-rating', 'a'),
    element('Text', 'given', { text: text('Given: ', given) }),
  ];
  const phone = open(
    await read_bundle(),
    serve(server, {
      views: [view('with', {}, { elements })],
      plugins: { stars: { human: 'Stars', plugin_elements: { rating } } },
    }),
  );
  // The text stands in an element beside the plugin's, so it has to be drawn anew although the
  // callback failed.
  await expect.poll(() => phone.texts).toContain('Given: 4');
});

test('the projects that phones are built from keep the direction, show the icon, and know maps', async () => {
  // Splitting at spaces works as long as no argument contains one. The first part is the command,
  // the rest its arguments.
  const [command, ...args] = 'npx expo config --type introspect --json'.split(' ') as [string];
  // Allows 16 MiB of output. The usual limit of Node.js is 1 MiB, and the call fails when it is
  // exceeded.
  const { stdout } = await promisify(execFile)(command, args, { maxBuffer: 2 ** 24 });
  const { android, ios } = JSON.parse(stdout)._internal.modResults;
  const [application] = android.manifest.manifest.application;
  // Attributes of the Android manifest are strings, so this is 'false' and not the boolean. The
  // iOS value below is a real boolean.
  expect(application.$['android:supportsRtl']).toBe('false');
  expect(JSON.stringify(application)).toContain('com.google.android.geo.API_KEY');
  expect(JSON.stringify(android.styles)).toContain('splashscreen_logo');
  // Without it no view can hide the status bar.
  expect(ios.infoPlist.UIViewControllerBasedStatusBarAppearance).toBe(true);
});

test('modules run in whatever order they are asked for, and have what others import of them', async ({
  open,
}) => {
  // The bundle is searched as text first, and then run with a script at its end that uses what was
  // found.
  const bundle = await read_bundle();
  const names: [id: number, name: string][] = [];
  // Finds each module of the bundle, with its code and the list of ids that it depends on. It
  // relies on the closing brace standing at the start of a line.
  const modules = /^__d\(([\s\S]*?)^\},\d+,\[(.*)\]\);/gm;
  for (const [, code = '', asked = ''] of bundle.matchAll(modules)) {
    const ids = asked.split(',').map(Number);
    // Matches an import at the place of its use, such as `(_a || (_a =
    // require(_dependencyMap[1]))).name`. `\1` demands the same variable twice, and the groups
    // after it give the position and the name.
    const imported = /(?<!\w)\((\w+) \|\| \(\1 = require\(_dependencyMap\[(\d+)\]\)\)\)\.([\w$]+)/g;
    // The position counts within the module's own list: with the ids 12, 40 and 7, position 1
    // means module 40.
    for (const [, , place, name = ''] of code.matchAll(imported))
      names.push([ids[Number(place)] as number, name]);
  }
  // Patterns that no longer fit the bundle would find nothing, and the test would pass without
  // having checked anything.
  expect(names.length).toBeGreaterThan(10_000);
  // Asks for the modules from the last to the first, so they run in another order than usual.
  // Names are looked for only in ES modules, as others may export in any way. The set reports each
  // name or failure once, however often it is found.
  const ask = `setTimeout(() => {
    const missing = new Set();
    for (const [id, name] of ${JSON.stringify(names)}.reverse()) {
      try {
        const module = Object(__r(id));
        if (module.__esModule && !(name in module)) missing.add(name);
      } catch (failure) {
        missing.add(failure.message);
      }
    }
    nativeLoggingHook('Missing: ' + [...missing].sort().join(', '), 2);
  });`;
  const phone = open(bundle + ask);
  // The example's host has no updates by Expo.
  const known = "Missing: Cannot find native module 'ExpoUpdates'";
  // An array contains only what is equal to the whole text, so any further missing name or failure
  // would keep this from matching.
  await expect.poll(() => phone.reports).toContain(known);
});
