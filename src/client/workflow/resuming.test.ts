import { beforeEach, expect, test, vi } from 'vitest';
import { value } from '../../../example/app/stored_forms';
import { actions, open_workflows, type Step, set_state, workflow } from '../../../test/workflows';

vi.hoisted(() => {
  const entries = new Map<string, string>();
  const local_storage_fallback = (operation: string, key: string, data?: string) => {
    if (operation === 'set') entries.set(key, data as string);
    if (operation === 'remove') entries.delete(key);
    return operation === 'allKeys' ? [...entries.keys()] : (entries.get(key) ?? null);
  };
  Object.assign(globalThis, { window: globalThis, isNativeRuntime: true, local_storage_fallback });
});

import '@/core/core_elements';
import type { ActionDefinition } from '@/lang/contracts/action';
import type { WorkflowRunContext } from '@/lang/contracts/workflow_run';
import { ArbitraryText, Message } from '@/lang/evaluation/state_keys';
import type { Action } from '@/lang/workflow/Action';
import { or_throw } from '@/lib';
import { register_logger } from '@/logger';
import { FakeKey, PromiseClass } from '@/u/shared/async/k_async';
import { drop_old_runs } from './kept_runs';

const log = vi.fn();
beforeEach(() => {
  log.mockClear();
  register_logger({ log });
});

/** Leaves the page, as a change to another page does. */
function leaving(more: Partial<ActionDefinition> = {}) {
  const left: { context?: WorkflowRunContext; action?: Action } = {};
  const definition: ActionDefinition = {
    field_names: {},
    run(action, _properties, context, callback) {
      context.UUID_SEED.UUID();
      Object.assign(left, { context, action });
      callback('aborted');
    },
    ...more,
  };
  return { left, definition };
}

const steps = actions(
  set_state('count', 5),
  ['Leave', {}, 'left'],
  set_state(
    'count',
    value(
      'GetElement',
      { element_id: 'view' },
      { name: 'custom.count_' },
      { name: 'plus', args: 1 },
    ),
  ),
);

const open = (definition: ActionDefinition, run = steps) =>
  open_workflows(
    { go: workflow('CustomEvent', {}, run) },
    {
      definitions: { 'Action:Leave': definition },
      lib: { app_language: () => 'en_us', element: { get_page: () => undefined } },
    },
  );

test('a run goes on once, where its page was left, with what it had read', async () => {
  const { left, definition } = leaving();
  const opened = open(definition);
  await opened.run('go');
  const { context, action } = left as Required<typeof left>;
  const key = opened.engine.make_resume_key(context, action);
  expect(key).toBe(context.run_id);
  // A new page has nothing of what the old one showed.
  opened.page.state('custom.count_', 0);
  opened.engine.run_subsequent_actions = vi.fn(opened.engine.run_subsequent_actions);
  await opened.engine.resume(key as string);
  const [resumed] = vi.mocked(opened.engine.run_subsequent_actions).mock.calls[0] ?? [];
  expect(resumed?.uid_generator).toMatchObject({ ...context.uid_generator, iterations: 1 });
  expect(opened.requests).toEqual([]);
  expect(await opened.engine.resume(key as string)).toBe(false);
  expect(log).toHaveBeenCalledWith(
    'error',
    'Could not resume workflow, was not able to retrieve data',
    { resume_key: key },
  );
});

test('a run goes on also when the list that held its element is gone', async () => {
  const { left, definition } = leaving();
  const opened = open(definition);
  await opened.run('go');
  const { context, action } = left as Required<typeof left>;
  const cell = `${context.element.dehydrate()}:list_group_item_list_4:button`;
  context.element.dehydrate = () => cell;
  const key = opened.engine.make_resume_key(context, action) as string;
  opened.engine.run_subsequent_actions = vi.fn(opened.engine.run_subsequent_actions);
  await opened.engine.resume(key);
  const [resumed] = vi.mocked(opened.engine.run_subsequent_actions).mock.calls[0] ?? [];
  expect(resumed?.element.dehydrate()).toBe(cell);
});

test('the server goes on by the token that it gave', async () => {
  const { left, definition } = leaving({ server_method: 'go', server_method_resume: 'go_resume' });
  const opened = open(definition);
  opened.answer(() => ({ outcome: 'success', resume_token: 'ticket' }));
  await opened.run('go');
  await new Promise<void>((resolve) => opened.engine.wait_for_server(resolve));
  const { context, action } = left as Required<typeof left>;
  await opened.engine.resume(opened.engine.make_resume_key(context, action) as string, { code: 1 });
  expect(opened.requests[1]?.calls).toMatchObject([
    { item_id: 'left', resume_token: 'ticket', additional_parameters: { code: 1 } },
  ]);
});

test('what waits in the store for the next page holds no password, also not within a text', async () => {
  const { left, definition } = leaving();
  const opened = open(definition);
  await opened.run('go');
  const { context, action } = left as Required<typeof left>;
  const { frozen_state } = context;
  const typed = 'open "sesame"';
  frozen_state.other_data.secure_list = [typed, '12'];
  const values = {
    typed,
    greeting: `Say ${typed}!`,
    month: '12',
    year: '2012',
    // Answers about it, and about a text made of it, name it in their keys.
    [Message({ prev: typed, message: 'is_not_empty', prior_ktype_id: 'text' })]: true,
    [Message({ prev: '12', message: 'is_not_empty', prior_ktype_id: 'text' })]: true,
    [ArbitraryText({ of: [JSON.stringify({ word: typed.toUpperCase() })] })]: 'none',
  };
  for (const [name, value] of Object.entries(values)) frozen_state.set(name, value);
  const key = opened.engine.make_resume_key(context, action) as string;
  const stored = JSON.stringify(globalThis.local_storage_fallback('get', key));
  expect(stored).toContain('2012');
  expect(stored).not.toMatch(/sesame|"12|secure_list/i);
});

test('a run whose next page nobody has opened within an hour is gone', async () => {
  const { left, definition } = leaving();
  const opened = open(definition);
  const leave = async () => {
    await opened.run('go');
    const { context, action } = left as Required<typeof left>;
    return opened.engine.make_resume_key(context, action) as string;
  };
  const is_kept = (key: string) => globalThis.local_storage_fallback('get', key) !== null;
  const [first, second] = [await leave(), await leave()];
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  vi.setSystemTime(Date.now() + 30 * 60_000);
  drop_old_runs();
  expect([is_kept(first), vi.getTimerCount()]).toEqual([true, 1]);
  vi.setSystemTime(Date.now() + 31 * 60_000);
  expect(opened.engine.resume(first).inspect()).toMatchObject({ value: false });
  expect(is_kept(second)).toBe(true);
  vi.advanceTimersByTime(60 * 60_000);
  expect(is_kept(second)).toBe(false);
  vi.useRealTimers();
});

test('behind a custom workflow that has left the page, the one that triggered it goes on', async () => {
  const { left, definition } = leaving({
    resume: (_action, _context, callback) => callback(),
  });
  const given = value('CurrentWorkflowItem', { param_id: 'amount' });
  const trigger = (custom_event: string, arg_value: unknown): Step => [
    'TriggerCustomEvent',
    { custom_event, arguments: { 0: { param_id: 'amount', arg_value } } },
    `to_${custom_event}`,
  ];
  const parameters = { parameters: { 0: { param_id: 'amount', ktype_id: 'number' } } };
  const opened: ReturnType<typeof open_workflows> = open_workflows(
    {
      go: workflow('CustomEvent', {}, actions(trigger('outer', 7))),
      outer: workflow(
        'CustomEvent',
        parameters,
        actions(trigger('inner', 8), set_state('count', given)),
      ),
      inner: workflow('CustomEvent', parameters, actions(['Leave', {}, 'left'])),
    },
    {
      definitions: { 'Action:Leave': definition },
      lib: { app_language: () => 'en_us', element: { get_page: () => opened.page } },
    },
  );
  void opened.run('go');
  await expect.poll(() => left.context).toBeDefined();
  const { context, action } = left as Required<typeof left>;
  expect(opened.read('count')).toBeUndefined();
  await opened.engine.resume(opened.engine.make_resume_key(context, action) as string);
  expect(opened.read('count')).toBe(7);
});

test('there is nothing to resume behind the last action of a workflow', async () => {
  const { left, definition } = leaving();
  const opened = open(definition, actions(['Leave']));
  await opened.run('go');
  const { context, action } = left as Required<typeof left>;
  expect(opened.engine.make_resume_key(context, action)).toBe(undefined);
});

test('at the start the address loses its key, and keeps the rest', () => {
  const { engine } = open_workflows(
    {},
    {
      lib: {
        location: {
          base_url: 'https://shop.test/page?resume=1x2&lang=nl',
          get_query: () => ({ resume: '1x2', lang: 'nl' }),
          set_url_without_refresh: vi.fn(),
        },
        element: { ready_key: FakeKey() },
      },
    },
  );
  engine.resume = vi.fn(() => new PromiseClass<false>(false));
  engine.initialize();
  expect(or_throw().location.set_url_without_refresh).toHaveBeenCalledWith({
    url: 'https://shop.test/page?lang=nl',
  });
  expect(engine.resume).toHaveBeenCalledWith('1x2', undefined);
  expect(engine.initialize_key().is_turned()).toBe(true);
});
