/*
 * Carries out a workflow's actions on the server and turns how it went, or what it threw, into an
 * `Outcome`. A `Share` holds the state of one run: it picks the event or action to begin with,
 * then `run_actions` follows the chain and goes down into custom events through `run_custom`.
 * Conditions and actions go through `once`, which records them by path, so that a new try takes
 * finished steps from the record. An action that leaves the app stores a `Stop`; a later call that
 * names this action takes the stop up again and finishes the callers from the inside out.
 */
import { randomInt } from 'node:crypto';
import { child_context } from '@/client/workflow/custom_workflows';
import { dehydrate_wf_params } from '@/core/core_datasources/utilities/core_ds_workflow_utilities';
import { dehydrate_tree } from '@/db/hydrate';
import type { MakeCall } from '@/lang/contracts/service';
import type { AuthorValue } from '@/lang/contracts/values';
import type { WorkflowRunContext } from '@/lang/contracts/workflow_run';
import { evaluate_event_condition } from '@/lang/evaluation/node_eval';
import type { Action } from '@/lang/workflow/Action';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { or_throw } from '@/lib';
import { log } from '@/logger';
import type { PromiseClass } from '@/u/shared/async/k_async';
import { ExpectedError, ensure_kestro_error, OwnerError } from '@/u/shared/errors';
import { make_run, type Run, runs_later, within } from './app.ts';
import { context_of, with_parameters } from './contexts.ts';
import { changed_things, type SeenDB } from './databases.ts';
import { ShownElements } from './elements.ts';
import type { Call, Done, Host, Outcome, Stop } from './host.ts';
import { make_call } from './make_call.ts';
import { ask_slowly, type Step } from './methods.ts';
import { on_own_page } from './own_page.ts';
import { RunResults, results_in, type Tell, type Workflow } from './run_results.ts';
import { at_once, do_action, draws_of, evaluate, nothing_done, result_changes } from './steps.ts';
import { told_error } from './told_error.ts';
import { refuse_calls_in_lists } from './told_lists.ts';

type Parameters = Record<string, unknown>;

/** Who pays twice is worse off than who has to look. */
const MAY_BE_DONE =
  'The server was interrupted while it waited for another service. Please check whether that has done its part before you try again.';

/**
 * Runs the server's share of one workflow. It may have begun long ago, without a connection, but not in days
 * to come: for these, anybody could have what he may have once a day.
 */
export function run_call(told: Call, host: Host, tell?: Tell): Promise<Outcome> {
  // With a clock at 1,500, a told time of 2,000 becomes 1,500, while 900 stays 900. It has to come
  // after the spread below, or the told time would win.
  const current_date_time = Math.min(told.current_date_time, Date.now());
  const call = { ...on_own_page(told, host), current_date_time };
  const run = make_run(host, call.timezone_string, call);
  // The `Share` is built inside the function, so that an error from its constructor becomes an
  // error outcome too.
  return outcome_in(run, call, () => new Share(call, run, tell).run());
}

/** Runs a workflow that no phone has started. */
export const run_backend = (event: GenericEvent, call: Call, run: Run): Promise<Outcome> =>
  outcome_in(run, call, () => new Share(call, run).start(event));

async function outcome_in(run: Run, call: Call, fn: () => Promise<Outcome>): Promise<Outcome> {
  try {
    return await fn();
  } catch (thrown) {
    const error = ensure_kestro_error(thrown);
    // The log gets the error with the item's id, before the arguments are cut down for the answer.
    within(run, () => log(error.extend({ item_id: call.item_id })));
    const { args, ...record } = told_error(error);
    // Of the arguments only these two go into the outcome; the others stay out of the answer. A
    // missing `display` or an `is_for_owner` other than true leaves out its key altogether.
    const { display, is_for_owner } = args;
    return {
      outcome: 'error',
      error: {
        ...record,
        args: {
          ...(display !== undefined && { display }),
          ...(is_for_owner === true && { is_for_owner }),
        },
      },
    };
  }
}

class Share {
  private readonly call: Call;
  private readonly in_step: Run;
  private readonly tell: Tell;
  private readonly db: SeenDB;
  private readonly host: Host;
  private readonly elements: ShownElements;
  /** Of an earlier try that the server didn't survive. */
  private readonly done: Record<string, Done>;
  private readonly results: RunResults;

  constructor(call: Call, in_step: Run, tell: Tell = () => {}) {
    this.call = call;
    this.in_step = in_step;
    this.tell = tell;
    this.db = in_step.db;
    this.host = in_step.host;
    this.elements = new ShownElements(call.client_state);
    // The keys are the paths given to `once`: '' for the opening decision, 'a' for an action, 'a?'
    // for the conditions of trigger a, and 'a.b' for action b inside the event that a triggers.
    // Changing how paths are built would part a new try from its records.
    this.done = this.host.done();
    this.results = new RunResults(in_step, tell);
  }

  async run(): Promise<Outcome> {
    refuse_calls_in_lists(this.call);
    const item = within(this.in_step, () => or_throw().app().workflow_item(this.call.item_id));
    // An action is refused along with its API event, as `event()` is asked of either kind of item.
    if (!item?.exists() || item.event().is_api_event()) {
      throw new ExpectedError(`The app has no workflow ${this.call.item_id}`);
    }
    if (item.is_action()) return this.go_on(item as Action);
    if (item.type() === 'CustomEvent' && !runs_later(this.call.item_id)) {
      throw new ExpectedError(`Only other workflows start ${this.call.item_id}`);
    }
    return this.start(item as GenericEvent);
  }

  async start(event: GenericEvent): Promise<Outcome> {
    const workflow = this.first_workflow(event);
    const { context } = workflow;
    // The decision is kept as a step of its own, so a new try follows the first answer even if the
    // condition would now turn out differently.
    const { runs } = await this.once('', context, () => ({
      ...nothing_done(context),
      runs: is_for_user(event) && !!at_once(() => evaluate_event_condition(event, context)),
    }));
    if (!runs) return { outcome: 'event_failed' };
    await this.run_actions(workflow, event);
    return outcome_of(workflow);
  }

  /** Goes on at an action that has left the app, then behind the triggers that led there. */
  private async go_on(action: Action): Promise<Outcome> {
    const { run_id, additional_parameters = {} } = this.call;
    // The stop becomes part of the recorded step. A new try therefore finds it there and doesn't
    // ask the host for it a second time.
    const { stop } = await this.once('', undefined, () => ({
      ...nothing_done(),
      stop: this.host.take_stop(run_id, action.id() as string) ?? undefined,
    }));
    if (!stop) {
      throw new ExpectedError('The workflow has not stopped at this action');
    }
    // Earlier results must be in place before further actions run. `stop_at` copies `given` into
    // the next stop, so they last through several stops.
    Object.assign(this.results.given, stop.results);
    const workflow = this.first_workflow(action.event(), stop);
    const outermost = this.callers_of(workflow, stop);
    // Even the default `{}` counts as coming from outside, since an empty object is truthy. That
    // keeps `run_action` from leaving at this same action again.
    let ending = await this.run_action(workflow, action, additional_parameters);
    // Any ending, 'ended' as well as 'left', skips the rest of this workflow's actions.
    ending ??= await this.run_actions(workflow, action);
    // If A triggered B and B triggered this workflow, B goes on behind its trigger first, then A.
    // An 'ended' finishes just the workflow it happened in, whereas 'left' halts the callers too,
    // as their remainder belongs to the next stop.
    for (let inner = workflow; ending !== 'left' && inner.triggered_by; ) {
      const { workflow: caller, trigger } = inner.triggered_by;
      this.results.give(caller, trigger, inner.returned);
      ending = await this.run_actions(caller, trigger);
      inner = caller;
    }
    return outcome_of(outermost);
  }

  private first_workflow(event: GenericEvent, stop?: Stop): Workflow {
    const context = within(this.in_step, () => context_of(this.call, event, this.elements, stop));
    context.recursive_depth = this.call.depth ?? 0;
    if (event.type() === 'DatabaseTriggerEvent') {
      context.datasources = { ...context.datasources, ...changed_things(this.db) };
    }
    return { context, path: '', results: {}, changes: {} };
  }

  /** They report to the phone as if they were one workflow. */
  private callers_of(workflow: Workflow, { callers }: Stop): Workflow {
    // The callers get these same two objects, not copies, so the outermost one's outcome holds
    // what all of them did.
    const { results, changes } = workflow;
    let inner = workflow;
    // `stop_at` lists the outermost caller first. For [A, B] the reversed walk links B to the
    // workflow and then A to B, and A is returned.
    for (const { trigger_id, element, parameters } of callers.toReversed()) {
      const trigger = or_throw().app().action(trigger_id) as Action;
      const place = within(this.in_step, () =>
        this.elements.find(element.split(':').at(-1), element),
      );
      const own = { ...workflow.context, event: trigger.event(), element: place };
      const context = within(this.in_step, () => with_parameters(own, parameters));
      const caller: Workflow = { context, path: '', results, changes };
      inner.triggered_by = { workflow: caller, trigger };
      inner = caller;
    }
    return inner;
  }

  /**
   * Does a step, unless it was done before the server stopped. All that it changes stays, or nothing.
   * While it waits, other runs go on; then it starts anew, and draws the same numbers as before.
   */
  private async once(
    path: string,
    context: WorkflowRunContext | undefined,
    step: () => Done,
  ): Promise<Done> {
    const known = this.done[path];
    // The mark was set before a call to another service, and no finished step took its place.
    // Whether the call had its effect is unknown, so the step isn't repeated.
    if (known?.is_calling) {
      throw new OwnerError('The server has stopped during a call', { display: MAY_BE_DONE });
    }
    if (known) return known;
    // Taken once, before the first attempt, so that each attempt goes back to the same point.
    // Without a context there are no draws to take back.
    const start_anew = context ? draws_again(context) : () => {};
    const { in_step, host, db } = this;
    return in_step.waits.until_ready(
      () =>
        within(in_step, () =>
          host.together(() => {
            // The order matters: draws and database view are reset before the step, and its
            // changes are written before it is noted as done. A step that throws, reaches neither
            // the write nor the note.
            start_anew();
            db.forget();
            const done = step();
            db.whole.write();
            host.note_done(path, done);
            return done;
          }),
        ),
      (ask) => within(in_step, ask),
    );
  }
  private work_outside(path: string): Step['work_outside'] {
    const { host, in_step } = this;
    return (work) =>
      in_step.waits.get(`the work of ${path}`, () => {
        // The mark has to be noted before the work begins; otherwise a server that stops in
        // between would leave no trace, and `once` would do the work again.
        host.together(() => host.note_calling(path));
        return work();
      });
  }

  private async run_actions(
    workflow: Workflow,
    previous: GenericEvent | Action,
  ): Promise<Done['ending']> {
    // Starts behind `previous`, which is why it serves both a fresh event and an action that has
    // just been done. Undefined means that the chain was followed to its end.
    for (let action = previous.next(); action; action = action.next()) {
      const ending = action.is_custom_event_trigger()
        ? await this.run_custom(workflow, action)
        : await this.run_action(workflow, action);
      if (ending) return ending;
    }
    return undefined;
  }

  private async run_action(
    workflow: Workflow,
    action: Action,
    from_outside?: Parameters,
  ): Promise<Done['ending']> {
    const id = action.id() as string;
    const { context } = workflow;
    const { host, in_step } = this;
    const path = workflow.path + id;
    const work_outside = this.work_outside(path);
    // `own_seed` is drawn outside the step, so it stays the same when `once` starts the step anew.
    // The argument is the largest span `randomInt` accepts.
    const means = {
      context,
      own_seed: randomInt(2 ** 48 - 1),
      host,
      from_outside,
      ask: ask_slowly(host, in_step.waits, path),
      // The path in the name keeps apart two actions that wait for something of the same name.
      wait: <T>(name: string, ask: () => PromiseClass<T> | Promise<T>): T =>
        in_step.waits.get(`${name} of ${path}`, ask),
      work_outside,
      // Waits on its own, apart from `once`: nothing is noted as done, and `fn` may run again from
      // its beginning after a wait.
      meanwhile: async <T>(fn: () => T): Promise<Awaited<T>> =>
        await in_step.waits.until_ready(
          () => within(in_step, () => at_once(fn)),
          (ask) => within(in_step, ask),
        ),
      call_outside: ((call, asked) =>
        work_outside(() => make_call(call, asked, (event) => this.tell(path, event)))) as MakeCall,
    };
    const done = await this.once(path, context, () => {
      const made = do_action(action, means);
      const leaves = made.is_done && !from_outside && action.terminate_server_workflow();
      // Noted inside the step, so the stop and the record of the action are kept together.
      if (leaves) this.host.note_stop(this.call.run_id, this.stop_at(workflow, action, made));
      return leaves ? { ...made, ending: 'left' } : made;
    });
    // This stands outside `once`, so that a step known from an earlier try also hands over its
    // results, though it isn't done again.
    this.results.take(workflow, action, done);
    if (done.ending === 'ended') workflow.returned = done.returned;
    return done.ending;
  }

  private stop_at(workflow: Workflow, action: Action, { changes }: Done): Stop {
    const callers: Stop['callers'] = [];
    // Walks from the inside out and puts each caller in front: if a triggered the event that holds
    // b, and b triggered this workflow, the list is [a, b].
    for (let one = workflow.triggered_by; one; one = one.workflow.triggered_by) {
      const { context } = one.workflow;
      callers.unshift({
        trigger_id: one.trigger.id() as string,
        element: context.element.toUniqueString(),
        parameters: dehydrate_wf_params(context, dehydrate_tree),
      });
    }
    // Where both have the same key, the result of this action wins over the given one.
    const results = { ...this.results.given, ...results_in(changes) };
    return { action_id: action.id() as string, callers, results };
  }

  private async run_custom(workflow: Workflow, trigger: Action): Promise<'left' | undefined> {
    const event = trigger.get_custom_event();
    if (!event?.exists()) return undefined;
    const { context } = workflow;
    const id = trigger.id() as string;
    const child = (properties: AuthorValue) => child_context(context, trigger, event, properties);
    // The '?' keeps this record apart from those of the actions inside. The trigger's own
    // condition comes first; the event's condition is asked in the child context, where it can see
    // the parameters.
    const { runs, parameters = {} } = await this.once(`${workflow.path}${id}?`, context, () => {
      const properties = evaluate(trigger, context);
      if (!properties.condition) return { ...nothing_done(context), runs: false };
      const inner = child(properties);
      return {
        ...nothing_done(context),
        runs: !!at_once(() => evaluate_event_condition(event, inner)),
        parameters: dehydrate_wf_params(inner, dehydrate_tree),
      };
    });
    if (!runs) {
      // A trigger that doesn't run still leaves an entry, with an empty `return_value` and null
      // changes, and the caller goes on behind it.
      workflow.results[id] = { return_value: {}, ...draws_of(context) };
      workflow.changes[id] = result_changes(trigger, null);
      this.results.give(workflow, trigger);
      return undefined;
    }
    // The context is made from the recorded parameters even the first time, so a new try works
    // with the same values without evaluating the trigger again.
    const custom: Workflow = {
      context: within(this.in_step, () => with_parameters(child({}), parameters)),
      path: `${workflow.path}${id}.`,
      triggered_by: { workflow, trigger },
      results: {},
      changes: {},
    };
    const ending = await this.run_actions(custom, event);
    // Recorded before the ending is looked at, so that the outcome also shows what was done before
    // an action left.
    workflow.results[id] = { return_value: custom.results, ...draws_of(context) };
    // The phone reads them as it reads the results.
    workflow.changes[id] = custom.changes as never;
    this.results.tell_step(workflow, id);
    // The trigger gets no returned value yet, because its event is unfinished; `go_on` gives it
    // later. An 'ended' isn't passed on, so it ends the custom event but not its caller.
    if (ending === 'left') return 'left';
    this.results.give(workflow, trigger, custom.returned);
    return undefined;
  }
}

/** "User is logged in" is a condition, too, which a phone tells by starting the workflow. */
const is_for_user = (event: GenericEvent): boolean =>
  event.type() !== 'LoggedIn' || or_throw().current_user().is_logged_in();

/** Gives the function that takes the context's draws back to where they are now. */
function draws_again(context: WorkflowRunContext): () => void {
  const { UUID_SEED, random_generator } = context;
  // If a step draws from 5 up to 8 and then waits, its next start draws from 5 again. The copies
  // are one level deep, so this rests on both objects keeping their state in plain fields.
  const [ids, numbers] = [{ ...UUID_SEED }, { ...random_generator }];
  return () => {
    Object.assign(UUID_SEED, ids);
    context.random_generator = Object.assign(random_generator, numbers);
  };
}

/**
 * Success means that nothing was thrown: a workflow that ended early or left the app is reported
 * this way too.
 */
const outcome_of = ({ results, changes }: Workflow): Outcome => ({
  outcome: 'success',
  step_results: results,
  state_changes: changes,
});
