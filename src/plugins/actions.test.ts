/*
 * Executes actions of plugins made up for each test and checks the outcome that their callback is
 * given. `client` installs a plugin with one action and returns its definition, and `run` turns
 * the callback into a promise of an error and a result. Some of the code fails on purpose, so the
 * logger and `console.error` are silenced before each test.
 */
import '@/mobile/prelude';
import { beforeEach, expect, test, vi } from 'vitest';
import type { PluginActionRecord } from '@/lang/contracts/plugin_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import { register_logger } from '@/logger';
import { install, open_element } from '../../test/plugins.ts';

beforeEach(() => {
  register_logger({ log: () => {} });
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

/**
 * A value is stored under the key of its field and read under the field's name: with `fields: { a:
 * field }`, `{ a: 'Emma' }` reaches the code as `properties.title`.
 */
const field = { name: 'title', caption: 'Title', editor: 'DynamicValue', value: 'text' };
const step = { display: () => 'a step', get_static_property: () => null } as AuthorValue;

/** The outcome of one execution of the action. */
const run = (definition: AuthorValue, properties = {}, context = { run_id: 'run' }) =>
  new Promise<[error: AuthorValue, result: AuthorValue]>((resolve) => {
    definition.run(step, properties, context, (...outcome: [AuthorValue, AuthorValue]) =>
      resolve(outcome),
    );
  });
const client = (fn: string, more: PluginActionRecord = {}) => {
  const action = { type: 'client_side_mobile', fields: { a: field }, code: { client: { fn } } };
  const plugin = install({ plugin_actions: { act: { ...action, ...more } as PluginActionRecord } });
  return plugin.get_action(`${plugin.name}-act`);
};

test('a client action is given its properties by name, and the packages of the phone', async () => {
  const act = client(`function(properties, context) {
    return properties.title + ' with ' + context.libraries.react;
  }`);
  expect(await run(act, { a: 'Emma' })).toEqual([undefined, 'Emma with the library']);
});

test.each([
  ['plugin evaluation error', 'function() { missing() }'],
  ['plugin action without code', 'function() { return [ }'],
])('an action ends with the %s of its code', async (message, fn) => {
  expect((await run(client(fn)))[0].message).toBe(message);
});

test('asynchronous work is done once in each execution, though the code runs again for it', async () => {
  // It answers later with the number of its calls so far, so work started again by the second pass
  // of the code would show as a higher number.
  const work = vi.fn((done: AuthorValue) =>
    setTimeout(() => done(null, work.mock.calls.length), 1),
  );
  // The code is compiled from text and can't see the names within this test, so `work` has to be
  // global.
  Object.assign(globalThis, { work });
  const act = client(
    'function(properties, context) { return context.async((done) => work(done)) }',
  );
  // The second execution gives 2, not 1: an answer is kept for the passes of one execution and not
  // for the next.
  expect([await run(act), await run(act)]).toEqual([
    [undefined, 1],
    [undefined, 2],
  ]);
});

test('an action of an element does something to that element, or ends with an error', async () => {
  const fn = "function(instance, properties) { instance.publishState('given', properties.title) }";
  const { plugin, page, element } = open_element({
    display: 'Rating',
    platform_type: 'mobile',
    add_is_visible: true,
    code: { rn_component: { fn: 'function() {}' } },
    states: { given: { name: 'given', value: 'text' } },
    actions: { rate: { caption: 'Rate', code: { fn }, fields: { a: field } } },
  });
  const rate = plugin.get_action(`${plugin.name}-rate`);
  const context = { run_id: 'run', element: page };
  await run(rate, { element_id: 'stars', a: 'five' }, context);
  expect(element.state('given')).toBe('five');
  // No element has this id, so the action ends before its code is compiled.
  const [error] = await run(rate, { element_id: 'gone' }, context);
  expect(error.message).toBe('plugin action without element');
});

test('what a server action gives is a record of its fields, in their order', () => {
  const plugin = install({
    plugin_actions: {
      tell: {
        type: 'server_side',
        return_value: {
          a: { name: 'done', caption: 'done on', value: 'date', rank: 1 },
          b: { name: 'hours', caption: 'hours', value: 'number', is_list: true, rank: 0 },
        },
      },
    },
  });
  const tell = plugin.get_action(`${plugin.name}-tell`);
  // The type is worked out from the definition, without running the action.
  const type = tell?.return_ktype?.(step) as AuthorValue;
  const messages = type.get_messages().map((one: AuthorValue) => [one.name(), one.ret_ktype_id()]);
  // `hours` has rank 0 and `done` rank 1, so the ranks decide and not the keys `a` and `b`.
  // `is_list` makes `list.number` of `number`.
  expect(messages).toEqual([
    ['hours', 'list.number'],
    ['done', 'date'],
  ]);
});
