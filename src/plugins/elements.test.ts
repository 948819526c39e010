/*
 * Exercises element types made from plugin records, from the definition itself to the objects that
 * a mobile element's code is handed. Tests open an element, ask the builders on its type for
 * properties, instance object or context, and then look at states and visibility. The logger is
 * replaced by a mock that is cleared before each test, so expected complaints can be read back as
 * text. The records set platform_type to mobile because the definition carries the builders only
 * then.
 */
import '@/mobile/prelude';
import { beforeEach, expect, test, vi } from 'vitest';
import type { AuthorValue } from '@/lang/contracts/values';
import { register_logger } from '@/logger';
import { autorun, wait_for_updates } from '@/u/shared/async/autorun';
import { value } from '../../example/app/stored_forms.ts';
import { install, open_element } from '../../test/plugins.ts';

const log = vi.fn();
beforeEach(() => {
  log.mockClear();
  register_logger({ log });
});
/**
 * The second argument of a log call is its message, so this lists the messages in the order in
 * which they were logged.
 */
const told = () => log.mock.calls.map(([, message]) => message);
const settle = () => new Promise<void>((resolve) => wait_for_updates(resolve));

const mobile = { display: 'Rating', platform_type: 'mobile', add_is_visible: true };
const code = { rn_component: { fn: 'function(props) { return null }' } };
const number = (name: string) => ({ name, caption: name, value: 'number', editor: 'DynamicValue' });

test('an element type has the features, fields and operators that its record names', () => {
  const plugin = install({
    dependencies: { plugin_api_version: 3 },
    plugin_elements: {
      stars: {
        ...mobile,
        default_dim: { width: 80 },
        property_applications: { Background: true, Font: true, Border: false },
        fields: { full: { ...number('full'), default_val: 5 }, hidden: { name: 'hidden' } },
        states: { given: { ...number('given') }, untyped: { name: 'untyped' } },
        headers: { snippet: ' <a>\r\n</a>\n' },
      },
    },
  });
  const type = plugin.elements().stars as AuthorValue;
  // Border is switched off and drops out, PositionOnly comes in because nothing says resizable,
  // and Font follows it although it is no later in the record than Border.
  expect(type.property_applications.map((one: AuthorValue) => one.class_name)).toEqual([
    ...['Background', 'PositionOnly', 'Font', 'ResponsiveElement'],
  ]);
  // hidden has neither caption nor editor and is left out. full keeps its default though
  // DynamicValue is no plain editor, because a single number is a type that may have one.
  expect(type.field_names).toEqual({ full: { default: 5 } });
  expect(type.element_html_header()).toBe('<a></a>');
  const operators: AuthorValue = {};
  type.add_specific_messages(operators, { get_static_property: () => null });
  expect(operators).toEqual({ get_given: expect.objectContaining({ ret_ktype: 'number' }) });
});

test('code is compiled once for all elements, and reads few of their properties', () => {
  const { plugin, element, page } = open_element(
    { ...mobile, code, fields: { full: number('full') } },
    {},
    { full: 5, is_visible: true },
  );
  const other = page.make(element.element);
  other.register_self(page);
  // toBe compares identity, so compiling the piece anew for the second instance would fail here.
  expect((other as AuthorValue).rn_component).toBe((element as AuthorValue).rn_component);

  const { get_properties_object } = element.element.E;
  autorun(() => {
    const properties = get_properties_object(element, {});
    expect(properties).toMatchObject({ full: 5, kestro: { is_visible: true } });
    expect(Object.keys(properties.kestro)).toContain('margin_top');
    expect('full' in properties.kestro).toBe(false);
  }).destroy();
  expect(plugin.is_testing()).toBe(false);
});

test('code publishes what the types of its states can take', async () => {
  const { element } = open_element({
    ...mobile,
    code,
    states: {
      given: {
        ...number('given'),
        initialization_code: { fn: 'function(properties, context) { return 3 }' },
      },
    },
  });
  const { publishState, triggerEvent, data } = element.element.E.get_instance_object(element);
  expect(element.state('given')).toBe(3);
  publishState('given', 4);
  // A text doesn't fit a number state, so it is refused and logged, and the 4 before it stays.
  publishState('given', 'many');
  // Neither taken nor rated is declared, and each adds a message of its own.
  publishState('taken', 4);
  triggerEvent('rated');
  expect(element.state('given')).toBe(4);
  expect(told()).toEqual([
    'plugin evaluation error',
    'state is not defined in the plugin',
    'event is not defined in the plugin',
  ]);
  data.kept = true;
  expect(element.element.E.get_instance_object(element).data).toEqual({ kept: true });
});

test('an element without visibility of its own begins hidden, and its code shows it', () => {
  const { element } = open_element({ ...mobile, add_is_visible: false, code });
  const { show, hide } = element.element.E.get_instance_object(element);
  const seen = [element.is_visible(true)];
  for (const turn of [show, hide]) {
    turn();
    seen.push(element.is_visible(true));
  }
  expect(seen).toEqual([false, true, false]);
});

test('a state may begin with a thing that the code was given', () => {
  const ida = { _type: () => 'user', child: () => null };
  const fn = 'function(properties, context) { return context.currentUser }';
  const given = { ...number('given'), value: 'user', initialization_code: { fn } };
  const { element } = open_element(
    { ...mobile, code, states: { given } },
    { lib: { current_user: () => ida as AuthorValue } },
  );
  // currentUser gives the code a wrapped user; converting the result for a state of type user must
  // give back this very object.
  expect(element.state('given')).toBe(ida);
});

test('a state that begins with a property which rests on that state is cut off', async () => {
  const { element } = open_element(
    {
      ...mobile,
      code,
      fields: { full: number('full') },
      states: {
        given: {
          ...number('given'),
          initialization_code: { fn: 'function(properties) { return properties.full }' },
        },
      },
    },
    {},
    { full: value('GetElement', { element_id: 'stars' }, { name: 'get_given' }) },
  );
  // Reading given runs its initializer, which reads full, whose expression reads get_given and so
  // runs the initializer again. The second read of full finds its name in the recursion checker
  // and gives null.
  const seen: unknown[] = [];
  autorun(() => seen.push(element.state('given')));
  await settle();
  expect(seen.at(-1)).toBeNull();
  expect(new Set(told())).toEqual(
    new Set(['Property contains circular reference to this element']),
  );
});

test('who is signed in is asked when the code wants to know', () => {
  const users = ['ida', 'jonas'];
  // get_email takes the next name on each call, so an answer kept from the first read would show
  // ida twice.
  const current_user = () => ({ get_email: () => users.shift() }) as AuthorValue;
  const { element } = open_element({ ...mobile, code }, { lib: { current_user } });
  const context = element.element.E.get_context_object({ instance: element });
  expect([context.currentUser.get('email'), context.currentUser.get('email')]).toEqual([
    'ida',
    'jonas',
  ]);
  // On phones the context is returned before async is added.
  expect(context).not.toHaveProperty('async');
});
