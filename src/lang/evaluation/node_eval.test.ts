/*
 * Evaluates the conditions and properties of workflow events and actions as the phone does, using
 * a small app that is opened anew for each workflow. The sources count their reads, wait for a key
 * or draw random numbers, so the tests can tell what was evaluated, when, and how often.
 * Synchronous calls are compared directly; evaluations that may wait are wrapped in `settled`,
 * often with the key turned only after they have been started.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import { open_world, source } from '../../../test/world';

vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import type { EvalContext } from '@/lang/contracts/context';
import type { AuthorValue } from '@/lang/contracts/values';
import { new_action, new_event } from '@/lang/nodes';
import type { Action } from '@/lang/workflow/Action';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { or_throw } from '@/lib';
import { Box } from '@/u/shared/async/autorun';
import { MakeKey, throw_not_ready } from '@/u/shared/async/k_async';
import { NotReadyError } from '@/u/shared/errors';
import { Random } from '@/u/shared/ids';
import { get_current_eval_node } from './eval_node_state';
import {
  evaluate_action_clientside,
  evaluate_event_condition,
  evaluate_properties,
  evaluate_wf_properties,
} from './node_eval';

/**
 * Replaced before each test, because the source reads the variable at evaluation time and a turned
 * key would no longer make it wait.
 */
let key = MakeKey(null, 'data');
/**
 * A box rather than a plain variable, so that changing it would wake a watcher that still depends
 * on it.
 */
const visits = Box(0);
const evaluated = vi.fn();

const sources: Record<string, DatasourcePlugin> = {
  Visits: source('number', () => {
    // Recorded at each read, which makes an evaluation visible even where its value is not used.
    evaluated(get_current_eval_node()?.type());
    return visits();
  }),
  Loading: source('text', () => {
    if (!key.is_turned()) throw_not_ready(key);
    return 'loaded';
  }),
  Dice: source('number', (_, { random_generator }) => random_generator.random(1, 7)),
  Search: source('text', () => 'found'),
};

/**
 * `run` is what gives an action a part on the phone; 'Action:Charge' below lacks it.
 */
const on_phone = { field_names: { text: {}, later: { prop_type: 'THUNK' } }, run() {} };
const definitions = {
  'Action:Show': on_phone,
  'Action:Decide': { ...on_phone, handle_condition_internally: true },
  'Action:Send': { ...on_phone, fall_back_to_server: true, requires_server: () => true },
  'Action:Charge': { field_names: { text: {} } },
  'Action:Prepare': {
    ...on_phone,
    // Returns `text` alone, so `later` is gone from the prepared properties.
    preprocess_properties: ({ text }: AuthorValue) => ({ text: text.toUpperCase() }),
  },
};

/** The event of a workflow and its one action. */
function workflow(type: string, properties: AuthorValue, event: AuthorValue = {}) {
  // Stored under its position, not under its id; the path 'actions.0' below depends on that.
  const actions = { 0: { id: 'a1', type, properties } };
  const stored = { id: 'w1', type: 'ButtonClicked', properties: event, actions };
  const pages = { p1: { id: 'p1', name: 'p', type: 'Page', workflows: { w1: stored } } };
  const { json } = open_world({ sources, definitions, app: { pages } });
  const at = json.child_by_path('pages.p1.workflows.w1');
  const action = new_action(at.child_by_path('actions.0'));
  return { event: new_event(at) as GenericEvent, action: action as Action };
}

const read = (type: string) => ({ type });

beforeEach(() => {
  key = MakeKey(null, 'data');
  evaluated.mockClear();
});

test.each<[string, AuthorValue, AuthorValue]>([
  ['has no condition', {}, true],
  ['has an emptied condition', { condition: { type: 'Empty' } }, true],
  ['has a condition', { condition: read('Visits') }, 0],
  ['is disabled', { condition: read('Visits'), workflow_disabled: true }, false],
])('the condition of an event that %s', (_, properties, result) => {
  expect(evaluate_event_condition(workflow('Show', {}, properties).event, {})).toBe(result);
  // Only the row that expects 0 reads the source. A disabled event answers false without looking
  // at its condition.
  expect(evaluated).toHaveBeenCalledTimes(result === 0 ? 1 : 0);
});

// An action that does not run gives its condition as false and nothing else, so its `text` stays
// unread. One that decides itself gets all its properties and the condition as it was, 0 and not
// false.
test.each<[string, string, AuthorValue, AuthorValue]>([
  ['runs', 'Show', { text: 'a' }, { text: 'a', later: expect.any(Function), condition: true }],
  ['does not run', 'Show', { text: read('Visits'), condition: 0 }, { condition: false }],
  [
    'decides itself',
    'Decide',
    { text: 'a', condition: 0 },
    { text: 'a', later: expect.any(Function), condition: 0 },
  ],
  ['prepares its properties', 'Prepare', { text: 'a' }, { text: 'A', condition: true }],
])('the properties of an action that %s', (_, type, properties, result) => {
  expect(evaluate_properties(workflow(type, properties).action, {})).toEqual(result);
  expect(evaluated).not.toHaveBeenCalled();
});

test('an action without a part on the phone has nothing evaluated', async () => {
  const { action } = workflow('Charge', { text: read('Visits') });
  expect(await settled(evaluate_action_clientside(action, {}))).toEqual({ value: null });
  expect(evaluated).not.toHaveBeenCalled();
});

test('an event is evaluated for its condition alone', async () => {
  const { event } = workflow('Show', {}, { condition: read('Loading') });
  // Started before the key turns, so the condition is not available at first.
  const outcome = settled(evaluate_wf_properties(event, {}));
  key.turn();
  expect(await outcome).toEqual({ value: { condition: 'loaded' } });
});

test('an evaluation that has to wait draws the same random numbers again', async () => {
  // Both dice come before the source that has to wait, so they are drawn again when the evaluation
  // is repeated. Without going back to the start, the second try would show the third and fourth
  // numbers.
  const { action } = workflow('Show', {
    text: { type: 'TextExpression', entries: [read('Dice'), read('Dice'), read('Loading')] },
  });
  const context: EvalContext = { random_seed: 7, random_generator: new Random(7, 1) };
  // Same seeds as the generator in the context, so its first two draws are the ones to expect.
  const expected = new Random(7, 1);
  const dice = `${expected.random(1, 7)}${expected.random(1, 7)}`;
  const outcome = settled(evaluate_wf_properties(action, context));
  key.turn();
  expect(await outcome).toMatchObject({ value: { text: `${dice}loaded` } });
  // So do the run's later actions.
  expect(await settled(evaluate_wf_properties(action, context))).toMatchObject({
    value: { text: `${dice}loaded` },
  });
});

const left_to_server = { error: expect.objectContaining({ message: 'no local evaluation' }) };

// None of these rows waits: the value is there, or the evaluation fails at once. A search is left
// to the server even though the source here could answer.
test.each<[string, AuthorValue, EvalContext, AuthorValue]>([
  ['reads what is there', read('Visits'), {}, { value: { text: 0 } }],
  ['reads what is loading', read('Loading'), {}, { error: expect.any(NotReadyError) }],
  ['searches', read('Search'), {}, left_to_server],
  ['is done by now', read('Visits'), { server_workflow_completed: true }, left_to_server],
])('an action that the server can do as well and that %s, tries once', async (...given) => {
  const [, text, context, outcome] = given;
  const { action } = workflow('Send', { text });
  expect(await settled(evaluate_wf_properties(action, context))).toMatchObject(outcome);
  // From here on the count covers only what happens after the outcome is known.
  evaluated.mockClear();
  // The change would trigger a watcher left behind by the evaluation; the timeout below gives it
  // time to run.
  visits(1);
  await new Promise((resolve) => setTimeout(resolve));
  // The box is shared by the tests and not reset before each one, so it goes back to 0 here.
  visits(0);
  expect(evaluated).not.toHaveBeenCalled();
});

test('step by step, it waits for its data like any other', async () => {
  const { action } = workflow('Send', { text: read('Loading') });
  // With the debugger in 'slow' mode the same action and source that failed with NotReadyError
  // above wait for the key instead.
  or_throw().workflow = { debugger: { workflow_mode: 'slow' } } as never;
  const outcome = settled(evaluate_wf_properties(action, {}));
  key.turn();
  expect(await outcome).toMatchObject({ value: { text: 'loaded' } });
});

type Settled = { value: AuthorValue } | { error: unknown };

/**
 * Turns a rejection into an ordinary value, so one comparison covers both outcomes. The handlers
 * are attached at once, so an early failure does not count as unhandled.
 */
const settled = (promise: ReturnType<typeof evaluate_action_clientside>) =>
  new Promise<Settled>((resolve) => {
    promise.then(
      (value) => resolve({ value }),
      (error) => resolve({ error }),
    );
  });
