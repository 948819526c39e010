/*
 * Runs small workflows through the engine and checks what they leave behind in states, things,
 * requests and the log. `open_workflows` takes the workflows by name and gives back `run`, `read`
 * and `answer`, along with the engine, the page and the list of requests; `answer` plays the
 * server and has to be set before the run it is meant for. Extra kinds of action are passed in as
 * `definitions`. A run may end here before the server has replied, so some tests check once right
 * after the run and then poll for what comes later.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { value } from '../../../example/app/stored_forms';
import type { MemoryDB } from '../../../test/memory_db';
import { actions, open_workflows, set_state, state, workflow } from '../../../test/workflows';

// Hoisted code runs before the imports are evaluated, so modules that look at these globals while
// loading already find them.
vi.hoisted(() =>
  Object.assign(globalThis, {
    window: globalThis,
    isNativeRuntime: true,
    local_storage_fallback: () => undefined,
  }),
);

import '@/core/core_elements';
import type { ActionDefinition } from '@/lang/contracts/action';
import type { AuthorValue } from '@/lang/contracts/values';
import type { WorkflowCallOutcome } from '@/lang/contracts/workflow_start';
import { or_throw } from '@/lib';
import { register_logger } from '@/logger';
import { human_friendly } from '@/shared/human_friendly';
import { PromiseClass } from '@/u/shared/async/k_async';
import { UnexpectedError, UserError } from '@/u/shared/errors';
import { get_uuid_seed } from '@/u/shared/ids';

const log = vi.fn();
/**
 * Leaves out the third argument, the data of an entry; a test that needs it reads `log.mock.calls`
 * itself.
 */
const logged = () => log.mock.calls.map(([level, message]) => `${level}: ${message}`);
beforeEach(() => {
  log.mockClear();
  register_logger({ log });
});

const plus = (amount: unknown) => ({ name: 'plus', args: amount });
const custom = (...steps: Parameters<typeof actions>) =>
  workflow('CustomEvent', {}, actions(...steps));
const book_type = {
  user_types: {
    book: { display: 'Book', fields: { title_text: { display: 'title', value: 'text' } } },
  },
};
/**
 * The id is needed only where a later step or the server's `step_results` has to name this step.
 */
const new_book = (title: string, id?: string): Parameters<typeof actions>[number] => [
  'NewThing',
  { thing_type: 'custom.book', initial_values: { 0: { key: 'title_text', value: title } } },
  id,
];

test('actions run in order, and each sees what those before it have changed', async () => {
  const { run, read } = open_workflows({
    add: custom(
      set_state('count', 1),
      set_state('count', state('count', plus(2))),
      ['SetCustomState', { ...set_state('count', 100)[1], condition: false }],
      set_state('count', state('count', plus(3))),
    ),
  });
  const events = await run('add');
  expect(events.map((event) => event.id())).toEqual(['add']);
  // The count goes to 1, then 1 + 2 = 3; the step with the false condition is passed over, and 3 +
  // 3 = 6.
  expect(read('count')).toBe(6);
});

test('a workflow may be longer than the stack is deep', async () => {
  // If each step were started from inside the callback of the one before, 3000 of them would pile
  // up on the stack. The last one writes 2999, which shows that none was dropped at the end.
  const steps = Array.from({ length: 3000 }, (_, at) => set_state('count', at));
  const { run, read } = open_workflows({ long: custom(...steps) });
  await run('long');
  expect(read('count')).toBe(2999);
});

test('a new thing is here at once, and the server draws the same ids for it', async () => {
  const opened = open_workflows(
    { make: custom(new_book('Emma'), new_book('Persuasion')) },
    {
      app: book_type,
    },
  );
  // The spy has no implementation of its own, so things are really made and the spy only records
  // them.
  const make = vi.spyOn(or_throw().db_instance(), 'create');
  await opened.run('make');
  const [call] = opened.requests[0]?.calls ?? [];
  // Unpacks the generator that travelled with the request, as the server would, and draws from it
  // afresh. Its first two ids must be those of Emma and Persuasion in that order, so an extra draw
  // on either side would break the match.
  const server = get_uuid_seed(call?.uid_generator as never);
  const made = make.mock.results.map(({ value: thing }) => thing);
  expect(made.map((thing) => thing._id())).toEqual([server.UUID(), server.UUID()]);
  expect(made.map((thing) => thing.child('title_text').get())).toEqual(['Emma', 'Persuasion']);
});

/**
 * A reply that did arrive and reports an error for one call, unlike a rejected promise, where no
 * outcome is known.
 */
const failure: WorkflowCallOutcome = {
  outcome: 'error',
  error: { error_class: 'UserError', message: 'BAD_LUCK' },
};

test('what the server fails to make disappears, and whoever started the run hears of it once', async () => {
  const opened = open_workflows({ make: custom(new_book('Emma')) }, { app: book_type });
  const make = vi.spyOn(or_throw().db_instance(), 'create');
  const tell_failure = vi.fn();
  opened.answer(() => failure);
  // This resolves although the server is going to fail, because making the thing needs no result
  // from there. The failure reaches `tell_failure` afterwards.
  await opened.engine.run_workflows({ element: opened.page, tell_failure }, [opened.event('make')]);
  const [thing] = make.mock.results.map(({ value: made }) => made);
  // Has to be checked before the poll: at this point the thing is still here, and it is gone once
  // the failure has been told.
  expect(thing.exists()).toBe(true);
  await expect.poll(() => tell_failure).toHaveBeenCalledTimes(1);
  expect(tell_failure.mock.calls[0]?.[0].message).toBe('BAD_LUCK');
  expect(thing.exists()).toBe(false);
  // A `UserError` is logged as info, whereas the `UnexpectedError` of the batch test further down
  // is logged as an error.
  expect(logged()).toEqual(['info: BAD_LUCK']);
});

test('who has gone on hears that his change is not saved, where the server says nothing', async () => {
  const opened = open_workflows({ make: custom(new_book('Emma')) }, { app: book_type });
  const tell_failure = vi.fn();
  // The promise itself is rejected, so there is no outcome to pass on. The user is then told that
  // the change is not saved, not the text of this error.
  opened.answer(() => Promise.reject(new UnexpectedError('unexpected server response')));
  await opened.engine.run_workflows({ element: opened.page, tell_failure }, [opened.event('make')]);
  await expect.poll(() => tell_failure).toHaveBeenCalledTimes(1);
  const told = human_friendly(tell_failure.mock.calls[0]?.[0]);
  expect(told).toBe(human_friendly(new UserError('NOT_SAVED')));
});

test('what the server refuses takes nothing else with it that still waits for an answer', async () => {
  const { fields } = book_type.user_types.book;
  const note_text = { display: 'note', value: 'text' };
  const book = { display: 'Book', fields: { ...fields, note_text } };
  // Both workflows change the same thing but different fields, so undoing one must go by field and
  // not put back the thing as a whole.
  const change = (key: string, to: string) =>
    custom(['ChangeThing', { to_change: state('book'), changes: { 0: { key, value: to } } }]);
  const opened = open_workflows(
    { rename: change('title_text', 'Persuasion'), note: change('note_text', 'Lent to Ann') },
    { app: { user_types: { book } }, states: { book: 'custom.book' } },
  );
  const db = or_throw().db_instance() as unknown as MemoryDB;
  db.add('custom.book', { emma: { title_text: 'Emma', note_text: '' } });
  const shown = () => ['title_text', 'note_text'].map((name) => db.get('emma').child(name).get());
  opened.page.state('custom.book_', db.get('emma'));
  expect(shown()).toEqual(['Emma', '']);

  // Keeps the resolver of each call, which lets the test decide when and in which order the
  // replies come.
  const answers: Array<(outcome: WorkflowCallOutcome) => void> = [];
  opened.answer(() => new Promise((resolve) => answers.push(resolve)));
  const runs = [opened.run('rename'), opened.run('note')];
  // Both calls must be open before the first is refused, otherwise nothing would be left waiting
  // for an answer.
  await expect.poll(() => answers).toHaveLength(2);
  await expect.poll(() => shown()).toEqual(['Persuasion', 'Lent to Ann']);
  db.hold();
  answers[0]?.(failure);
  // Only the title goes back to 'Emma'. The note stays as changed, since its own call has not been
  // answered yet.
  await expect.poll(() => shown()).toEqual(['Emma', 'Lent to Ann']);
  db.release();
  answers[1]?.(failure);
  // Only the fields matter here, so the runs may end either way without failing the test.
  await Promise.allSettled(runs);
  await expect.poll(() => shown()).toEqual(['Emma', '']);
});

test('who counts on the server waits for what was changed here, also without a connection', async () => {
  const { engine } = open_workflows({});
  // Being offline must not count as having nothing to wait for.
  vi.spyOn(or_throw().location, 'is_online').mockReturnValue(false);
  const saved = new PromiseClass<void>(undefined, 'changes');
  engine.all_changes_saved.add_promise(saved);
  const count = vi.fn();
  engine.wait_for_saved(count);
  // Checked while the promise is still open; without this line a callback made at once would pass
  // the test as well.
  expect(count).not.toHaveBeenCalled();
  saved.resolve();
  await expect.poll(() => count).toHaveBeenCalledTimes(1);
});

/**
 * Has no `run`, so there is nothing to do here and the run does not wait for its result.
 */
const server_only: ActionDefinition = { field_names: {}, server_method: 'send_email' };
/**
 * Its `run` asks the context for what the server has made of this step and passes that on, so the
 * steps behind it wait for the reply.
 */
const server_result: ActionDefinition = {
  field_names: {},
  server_method: 'ask',
  return_ktype: () => 'number',
  run: (action, _properties, context, callback) => context.get_server_outcome(action, callback),
};
const definitions = { 'Action:Send': server_only, 'Action:Ask': server_result };

test('a late failure of a run that changed nothing here stays silent', async () => {
  const opened = open_workflows({ send: custom(['Send']) }, { definitions });
  const tell_failure = vi.fn();
  opened.answer(() => failure);
  await opened.engine.run_workflows({ element: opened.page, tell_failure }, [opened.event('send')]);
  // Waits until the server is done; otherwise the silence checked below could just mean that the
  // failure had not arrived yet.
  await new Promise<void>((resolve) => opened.engine.wait_for_server(resolve));
  expect(tell_failure).not.toHaveBeenCalled();
  expect(logged()).toEqual([]);
});

test('an action takes its result from the server, and draws go on where the server has ended', async () => {
  let drawn: string | undefined;
  const draw: ActionDefinition = {
    field_names: {},
    run(_action, _properties, context, callback) {
      // Overwritten by each Draw step, so in the end it holds what the second one has drawn.
      drawn = context.UUID_SEED.UUID();
      callback();
    },
  };
  const { run, read, answer, requests } = open_workflows(
    {
      ask: custom(
        ['Draw'],
        ['Ask', {}, 'asked'],
        set_state('count', value('PreviousStep', { action_id: 'asked' }, plus(1))),
        ['Draw'],
        new_book('Emma'),
      ),
    },
    { app: book_type, definitions: { ...definitions, 'Action:Draw': draw } },
  );
  // The server reports 3 draws by the end of `asked`. Only one was made here until then, so the
  // generator has to move on before the second Draw.
  answer(() => ({
    outcome: 'success',
    step_results: { asked: { return_value: 41, UUID_iterations: 3 } },
    state_changes: {},
  }));
  const make = vi.spyOn(or_throw().db_instance(), 'create');
  await run('ask');
  // The returned 41 plus 1.
  expect(read('count')).toBe(42);
  // The server's run has ended, so the thing is the server's.
  expect(make).not.toHaveBeenCalled();
  expect(requests).toHaveLength(1);
  const server = get_uuid_seed(requests[0]?.calls[0]?.uid_generator as never);
  const drawn_there = [1, 2, 3, 4].map(() => server.UUID());
  // After the server's three draws the next is the fourth, at index 3. Going on from the single
  // local draw would give the second one instead.
  expect(drawn).toBe(drawn_there[3]);
});

test('what the server has done meanwhile is not done here on top of it', async () => {
  const pause: ActionDefinition = {
    field_names: {},
    // The delay gives the reply time to arrive before the steps behind this one are reached.
    run: (_action, _properties, _context, callback) => void setTimeout(callback, 20),
  };
  const { run, read, answer } = open_workflows(
    {
      make: custom(['Pause'], new_book('Emma', 'made'), set_state('count', 1)),
      inside: custom(['TriggerCustomEvent', { custom_event: 'make' }, 'trigger']),
    },
    { app: book_type, definitions: { 'Action:Pause': pause } },
  );
  // `made` is listed as done, once for the workflow run directly and once for the triggered one,
  // whose steps are nested in the `return_value` of the step that triggers it.
  answer(() => ({
    outcome: 'success',
    step_results: { made: {}, trigger: { return_value: { made: {} } } },
  }));
  const make = vi.spyOn(or_throw().db_instance(), 'create');
  await run('make');
  await run('inside');
  // The thing is not made a second time, but the state is still set, as the reply does not list
  // that step as done.
  expect([make.mock.calls, read('count')]).toEqual([[], 1]);
});

test('one request carries a batch, whose workflows run one after another until one fails', async () => {
  const boom: ActionDefinition = {
    field_names: {},
    server_method: 'boom',
    run: (_action, _properties, _context, callback) => callback(new UnexpectedError('boom')),
  };
  const opened = open_workflows(
    {
      first: custom(set_state('count', 1), ['Boom'], set_state('count', 2)),
      skipped: workflow('CustomEvent', { condition: false }, actions(['Send'])),
      last: custom(['Send'], set_state('count', 3)),
    },
    { definitions: { ...definitions, 'Action:Boom': boom } },
  );
  await expect(opened.run('first', 'skipped', 'last')).rejects.toThrow('boom');
  // The value of the first step: neither the step behind the failure nor the `last` workflow has
  // run.
  expect(opened.read('count')).toBe(1);
  // `skipped` is left out since its condition is false. `last` is in the request although it never
  // starts here, because the batch is sent as one.
  expect(opened.requests.map(({ calls }) => calls.map((call) => call.item_id))).toEqual([
    ['first', 'last'],
  ]);
  expect(logged()).toEqual(['error: boom']);
  // The third argument carries the log of the run, which names steps by kind and place, counted
  // from 0: Boom is `step1`.
  const [, , data] = log.mock.calls[0] as AuthorValue;
  expect(data.log).toContain('about to run Boom step1');
  // Read right after the rejection, while the page must still stay; it becomes free a little later
  // without further action.
  expect(opened.engine.can_change_page()).toBe(false);
  await expect.poll(() => opened.engine.can_change_page()).toBe(true);
});

test('each call of a reply is settled by its own outcome', async () => {
  const { run, answer, read } = open_workflows(
    { bad: custom(['Ask']), good: custom(['Ask'], set_state('count', 5)) },
    { definitions },
  );
  // The answer is chosen for each call by its `item_id`, so a failure and a success can stand side
  // by side.
  answer(({ item_id }) => (item_id === 'bad' ? failure : { outcome: 'success' }));
  // Both runs are started before either is awaited, so their calls can travel in the same request.
  const bad = run('bad');
  const good = run('good');
  await expect(bad).rejects.toThrow('BAD_LUCK');
  await good;
  expect(read('count')).toBe(5);
});

test('a reply can send its caller to another address', async () => {
  const { run, answer, engine } = open_workflows({ ask: custom(['Ask']) }, { definitions });
  const follow = vi.spyOn(engine, 'follow_redirect');
  answer(() => ({ outcome: 'redirect', next_url: 'https://pay.test/1' }));
  await run('ask');
  // The address is the second argument; the first is left out of the comparison.
  expect(follow.mock.calls.map(([, next_url]) => next_url)).toEqual(['https://pay.test/1']);
});

test('an outdated runtime starts nothing that needs the server', async () => {
  const opened = open_workflows(
    { mixed: custom(set_state('count', 1), ['Send']), local: custom(set_state('count', 2)) },
    { definitions },
  );
  opened.engine.bad_revision = true;
  await expect(opened.run('mixed')).rejects.toThrow('BAD_REVISION');
  // The local first step has not run either: a workflow with any step for the server is refused
  // before it starts, so it cannot stop halfway. The purely local one still runs.
  expect(opened.read('count')).toBe(undefined);
  await opened.run('local');
  expect(opened.read('count')).toBe(2);
});

test('the console shows no request that was refused', async () => {
  const print = vi.spyOn(console, 'log').mockImplementation(() => {});
  const { run, answer } = open_workflows({ ask: custom(['Ask']) }, { definitions });
  answer(() => Promise.reject(new UnexpectedError('BAD_REVISION')));
  await expect(run('ask')).rejects.toThrow('BAD_REVISION');
  // Compares all that was printed, so a line about the request itself would fail the test. What
  // remains is the advice to refresh.
  expect(print.mock.calls).toEqual([['PLEASE REFRESH:', 'workflow', 'ask']]);
  print.mockRestore();
});

test('what the phone is done with while the server is not, later calls wait for', async () => {
  const { engine, run, answer, requests } = open_workflows(
    { go: custom(['Send', {}, 'sent']) },
    { definitions },
  );
  const held: PromiseClass<WorkflowCallOutcome>[] = [];
  // Each call gets a promise that stays open until the test resolves it, so the server seems to be
  // still working after the run has ended here.
  answer(() => {
    held.push(new PromiseClass<WorkflowCallOutcome>(undefined, 'the server'));
    return held.at(-1) as never;
  });
  // Builds the expected entry from the request itself, as the id of a call is known only once it
  // was sent.
  const open = (at: number) => {
    const server_call_id = requests[at]?.calls[0]?.server_call_id;
    return { server_call_id, action_id: 'sent' };
  };
  await run('go');
  await run('go');
  // The second call names the action of the first one that is still open, so the server can do
  // them in order.
  expect(requests[1]?.wait_for).toEqual([open(0)]);
  held[0]?.resolve({ outcome: 'success' });
  // Only the entry of the answered call goes away; the second stays until its own reply.
  await expect.poll(() => engine.open_server_actions).toEqual([open(1)]);
  // Leaves no call open behind the test. Resolving the first one again changes nothing.
  for (const one of held) one.resolve({ outcome: 'success' });
});

test.each([
  ['a result that is not to be logged', true, 'successfully ran Secret step0'],
  ['any other result', false, 'successfully ran Secret step0 with result hunter2'],
])('%s in the log of the run', async (_, do_not_log_result, line) => {
  const secret: ActionDefinition = {
    field_names: {},
    do_not_log_result,
    run: (_action, _properties, context, callback) => {
      // Taken before the step has ended, yet expected to hold the line written at its end.
      // `dump_log` must therefore hand out the list that the run goes on filling, not a copy.
      lines = context.dump_log();
      callback(null, 'hunter2');
    },
  };
  let lines: string[] = [];
  const { run } = open_workflows(
    { tell: custom(['Secret']) },
    { definitions: { 'Action:Secret': secret } },
  );
  await run('tell');
  expect(lines).toContain(line);
});

const parameter = (param_id: string) => value('CurrentWorkflowItem', { param_id });
const returns = { return_types: { 0: { return_id: 'sum', display: 'Sum', ktype_id: 'number' } } };
const parameters = { parameters: { 0: { param_id: 'amount', ktype_id: 'number' } } };
/**
 * The id of the step contains the amount, which is how `sum_of` finds the result of one particular
 * trigger: `add(3)` is `add_3`.
 */
const add = (amount: unknown): [string, Record<string, unknown>, string] => [
  'TriggerCustomEvent',
  { custom_event: 'add', arguments: { 0: { param_id: 'amount', arg_value: amount } } },
  `add_${amount}`,
];
const sum_of = (amount: number) =>
  value('PreviousStep', { action_id: `add_${amount}` }, { name: 'sum' });

test('a custom workflow takes parameters, returns values, and what triggers it goes on', async () => {
  const { run, read } = open_workflows(
    {
      add: workflow(
        'CustomEvent',
        { ...returns, ...parameters },
        actions(
          set_state('count', state('count', plus(parameter('amount')))),
          [
            'TerminateWorkflow',
            { return_values: { 0: { return_id: 'sum', return_value: state('count') } } },
          ],
          set_state('count', 1000),
        ),
      ),
      both: custom(set_state('count', 1), add(2), add(3), set_state('result', sum_of(3))),
    },
    { states: { count: 'number', result: 'number' } },
  );
  await run('both');
  // The count starts at 1, becomes 3 with `add(2)` and 6 with `add(3)`, whose sum is then read.
  // The 1000 is never set, because the step before it ends the custom workflow, though not the one
  // that triggered it.
  expect([read('count'), read('result')]).toEqual([6, 6]);
});

test('a custom workflow that does not run returns nothing in each of its fields', async () => {
  const { run, read } = open_workflows({
    add: workflow(
      'CustomEvent',
      { ...returns, ...parameters, condition: false },
      actions(set_state('count', 1)),
    ),
    try: custom(add(2), set_state('count', 7), set_state('count', sum_of(2))),
  });
  await run('try');
  // The last step writes the empty sum over the 7. Had the run stopped at the trigger, the count
  // would be undefined, and had it stopped before the last step, 7.
  expect(read('count')).toBe(null);
});

test('a custom workflow that returns nothing this time does not return what it gave before', async () => {
  // True only in the first round, where the count is 0. In the second it is 1, so `give` runs to
  // its end without returning values.
  const is_first = state('count', { name: 'equals', args: 0 });
  const return_values = { 0: { return_id: 'sum', return_value: 5 } };
  const keep_sum = (name: string) => [
    ['TriggerCustomEvent', { custom_event: 'ask' }, name] as Parameters<typeof actions>[number],
    set_state(name, state('asked')),
  ];
  const { run, read } = open_workflows(
    {
      give: workflow(
        'CustomEvent',
        returns,
        actions(['TerminateWorkflow', { condition: is_first, return_values }]),
      ),
      ask: custom(
        ['TriggerCustomEvent', { custom_event: 'give' }, 'given'],
        set_state('asked', value('PreviousStep', { action_id: 'given' }, { name: 'sum' })),
      ),
      twice: custom(
        set_state('count', 0),
        ...keep_sum('first'),
        set_state('count', 1),
        ...keep_sum('second'),
      ),
    },
    { states: { count: 'number', asked: 'number', first: 'number', second: 'number' } },
  );
  await run('twice');
  // Both rounds pass through the same step `given`. A result kept from the first round would make
  // the second 5 again instead of null.
  expect([read('first'), read('second')]).toEqual([5, null]);
});

test('a custom workflow that the server has passed over by now does not run here either', async () => {
  // The first Ask makes the run wait for the reply, so what the server did with `greeted` is known
  // before the trigger is reached.
  const { run, read, answer } = open_workflows(
    {
      greet: custom(['Send', {}, 'sent'], set_state('count', 1)),
      ask: custom(['Ask'], ['TriggerCustomEvent', { custom_event: 'greet' }, 'greeted'], ['Ask']),
    },
    { definitions },
  );
  const greeted = (return_value: object) =>
    answer(() => ({ outcome: 'success', step_results: { greeted: { return_value } } }));
  // An empty `return_value` lists no step of `greet`, which means that the server did not run it.
  // This case has to come first, since the count set by the other would remain.
  greeted({});
  await run('ask');
  expect(read('count')).toBe(undefined);
  // Now `sent` is listed, so the server did run `greet` and its local step is done here too.
  greeted({ sent: {} });
  await run('ask');
  expect(read('count')).toBe(1);
});

test('a custom workflow that waits for the server ends when that has passed over it', async () => {
  const { run, read, answer } = open_workflows(
    {
      greet: custom(['Ask', {}, 'asked'], set_state('count', 1)),
      ask: custom(
        ['TriggerCustomEvent', { custom_event: 'greet' }, 'greeted'],
        set_state('after', 2),
      ),
    },
    { definitions, states: { count: 'number', after: 'number' } },
  );
  answer(() => ({ outcome: 'success', step_results: { greeted: { return_value: {} } } }));
  await run('ask');
  // Unlike in the test before, `greet` has already begun and waits in its Ask when the reply
  // comes. It ends there without setting the count, and the workflow around it goes on to set
  // `after`.
  expect([read('count'), read('after')]).toEqual([undefined, 2]);
});

test('custom workflows that trigger each other are refused', async () => {
  const trigger = (custom_event: string): [string, Record<string, unknown>, string] => [
    'TriggerCustomEvent',
    { custom_event },
    `trigger_${custom_event}`,
  ];
  const { run } = open_workflows({ a: custom(trigger('b')), b: custom(trigger('a')) });
  // Refused with an error, as the two would otherwise trigger each other without end.
  await expect(run('a')).rejects.toThrow('Circular custom workflow');
});

/** Leaves the app, as the camera does. */
const leaving = (leave: (come_back: () => Promise<unknown>) => void): ActionDefinition => ({
  field_names: {},
  server_method: 'leave',
  server_method_resume: 'leave_resume',
  return_ktype: () => 'number',
  // Gets the server's outcome first, then ends the run by calling back with 'aborted', and only
  // then hands `leave` the way back. That goes through `resume_local`, which sends what was
  // brought along and leads to `resume` instead of `run`.
  run(action, _properties, context, callback) {
    context.get_server_outcome(action, (error) => {
      callback(error ?? 'aborted');
      leave(async () => or_throw().workflow.resume_local(context, action, { photos: 3 }));
    });
  },
  resume: (action, context, callback) => context.get_server_outcome(action, callback),
});

test.each([
  ['the workflow itself', 'photo'],
  ['a custom workflow', 'album'],
])('after %s has left the app, all go on with what it brings back', async (_, started) => {
  let come_back: (() => Promise<unknown>) | undefined;
  // Stores the way back so that the test can look at the states while the app is left.
  const leave = leaving((way_back) => {
    come_back = way_back;
  });
  const { run, read, answer, requests } = open_workflows(
    {
      photo: custom(
        new_book('Emma'),
        ['Leave', {}, 'left'],
        set_state('count', value('PreviousStep', { action_id: 'left' })),
        ['Ask', {}, 'inner'],
      ),
      album: custom(
        ['TriggerCustomEvent', { custom_event: 'photo' }, 'trigger'],
        ['Ask', {}, 'asked'],
        set_state('result', value('PreviousStep', { action_id: 'asked' })),
      ),
    },
    {
      states: { count: 'number', result: 'number' },
      app: book_type,
      definitions: { ...definitions, 'Action:Leave': leave },
    },
  );
  const first = { left: { return_value: 'a token' } };
  const after = { left: { return_value: 3 }, inner: {}, asked: { return_value: 4 } };
  // Only the resumed call carries `additional_parameters`, which tells the two replies apart:
  // `left` first gives a token, then the 3 that the count takes.
  answer(({ additional_parameters }) => ({
    outcome: 'success',
    step_results: additional_parameters ? after : { ...first, trigger: { return_value: first } },
  }));
  await run(started);
  // The run has stopped at Leave, so no step behind it has written anything.
  expect([read('count'), read('result')]).toEqual([undefined, undefined]);
  await come_back?.();
  // The count comes from `left`. The result is set only by `album`, whose own steps must go on as
  // well once the custom workflow inside it has ended.
  expect([read('count'), read('result')]).toEqual([3, started === 'album' ? 4 : undefined]);
  const [before, resumed] = requests.map(({ calls }) => calls[0]);
  // The resumed call starts at the step that left, under the same run id. Its generator stands at
  // 1 because the book made before leaving has used one id, so later draws do not repeat it.
  expect(resumed).toMatchObject({
    item_id: 'left',
    run_id: before?.run_id,
    additional_parameters: { photos: 3 },
    uid_generator: { iterations: 1 },
  });
});

test('after the app was left from a custom workflow, the server’s steps behind it are not done here', async () => {
  let resumed: Promise<unknown> | undefined;
  const leave = leaving((come_back) => {
    // Comes back at once, and keeps the promise because `run` does not wait for the resumed part.
    resumed = come_back();
  });
  const { run, answer } = open_workflows(
    {
      photo: custom(['Leave', {}, 'left']),
      album: custom(
        ['TriggerCustomEvent', { custom_event: 'photo' }, 'trigger'],
        new_book('Emma', 'made'),
      ),
    },
    { app: book_type, definitions: { 'Action:Leave': leave } },
  );
  const left = { return_value: 3 };
  // Gives the same reply to both calls: `made` is already done on the server, so after the return
  // it must not be done here.
  answer(() => ({
    outcome: 'success',
    step_results: { left, made: {}, trigger: { return_value: { left } } },
  }));
  const make = vi.spyOn(or_throw().db_instance(), 'create');
  await run('album');
  // Without this the check below could run before the steps behind the trigger were reached.
  await resumed;
  expect(make).not.toHaveBeenCalled();
});

test('what fails after the app was left is told to whoever started the run', async () => {
  let resumed: Promise<unknown> | undefined;
  const leave = leaving((come_back) => {
    resumed = come_back();
  });
  const opened = open_workflows(
    { photo: custom(['Leave']) },
    { definitions: { 'Action:Leave': leave } },
  );
  const tell_failure = vi.fn();
  // The first call succeeds, so only the resumed one can fail.
  opened.answer((call) => (call.additional_parameters ? failure : { outcome: 'success' }));
  await opened.engine.run_workflows({ element: opened.page, tell_failure }, [
    opened.event('photo'),
  ]);
  await expect(resumed).rejects.toThrow('BAD_LUCK');
  // The `tell_failure` given at the start still counts after the first part of the run has ended,
  // and it is called once although the resumed promise is rejected as well.
  expect(tell_failure).toHaveBeenCalledTimes(1);
});
