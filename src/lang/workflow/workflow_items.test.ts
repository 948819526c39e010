/*
 * Checks on one small definition that the class of an item follows from the record that holds it,
 * that expressions are found in a fixed order, and that backend events are found by name. A stub
 * lib is installed before each test and removed after it, because the lookup by name goes through
 * the lib.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { RuntimeJSON } from '@/lang/json';
import { shrink_object } from '@/lang/json/shrinks';
import { new_action, new_event, new_workflow_item, to_raw } from '@/lang/nodes';
import { set_global_lib } from '@/lib';
import { lib_of } from '../../../test/lib';
import { Action } from './Action';
import { APIEventObject, Event } from './WorkflowObject';
import { event_find_expressions, get_api_event } from './workflow_items';

const field = { type: 'Message', name: 'field', args: { type: 'GetElement' } };
const definition = {
  pages: {
    bP: {
      workflows: {
        bW: {
          id: 'bW',
          properties: { condition: { type: 'GetElement', next: field } },
          actions: { 0: { id: 'bX', properties: { text: [{ type: 'GetElement' }, 'x'] } } },
        },
      },
    },
  },
  api: { bA: { id: 'bA' } },
  other: { bO: {} },
};
/**
 * The definition is written with long keys and shrunk here, so that the nodes hold the short ones,
 * such as `%x` for a type.
 */
const root = new RuntimeJSON(shrink_object(definition), null, null, null, 'shop', 'live');
const at = (path: string) => root.child_by_path(path);
const event = 'pages.bP.workflows.bW';

beforeEach(() => {
  set_global_lib(
    lib_of({
      load_plugin: () => null,
      plugin_prefixes: { action: 'Action:' },
      app: () => ({ event: (id) => new_event(id ? at(`api.${id}`) : null) }),
      // With the extra argument the index holds only `on_change`, without it only `sign_up`, so
      // finding both names takes both lookups.
      derived: (_, trigger) => ({
        content: () => (trigger ? { on_change: 'bA' } : { sign_up: 'bA' }),
      }),
    }),
  );
});
afterEach(() => set_global_lib(undefined as never));

test.each([
  [event, Event, Event, null],
  ['api.bA', APIEventObject, APIEventObject, null],
  [`${event}.actions.0`, Action, null, Action],
  ['other.bO', null, null, Action],
])('what lies at %s is told by the place', (path, as_item, as_event, as_action) => {
  const makers = [new_workflow_item, new_event, new_action];
  const made = makers.map((make) => make(at(path))?.constructor ?? null);
  expect(made).toEqual([as_item, as_event, as_action]);
});

test('an action that is gone is a node that does not exist', () => {
  // `by_id` gives a node even for an unknown id, so an action is made; only an absent node gives
  // null.
  expect(new_action(root.by_id('gone'))?.exists()).toBe(false);
  expect(new_action(undefined)).toBe(null);
});

test("an event's expressions come before those of its actions, outer before inner", () => {
  const paths = (filter?: string) =>
    event_find_expressions(to_raw(new Event(at(event))), filter).map(({ _raw }) => _raw);
  const source = { '%x': 'GetElement' };
  const message = shrink_object(field);
  // The first match is the condition with its message still chained on, the second is that
  // message's argument, the third lies in the action's text.
  expect(paths('GetElement')).toEqual([{ ...source, '%n': message }, source, source]);
  expect(paths()).toHaveLength(6);
  expect(event_find_expressions(undefined)).toEqual([]);
});

test('backend events are found by the name of their workflow', () => {
  expect(get_api_event('on_change')?.id()).toBe('bA');
  expect(get_api_event('sign_up')?.id()).toBe('bA');
  // Plain objects inherit `constructor`, and an inherited member must not pass for a workflow's
  // name.
  expect(get_api_event('constructor')).toBe(null);
});
