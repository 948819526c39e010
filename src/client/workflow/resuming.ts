import {
  dehydrate_wf_params,
  generate_wf_param_datasource,
} from '@/core/core_datasources/utilities/core_ds_workflow_utilities';
import { rehydrate_tree } from '@/db/hydrate';
import type { AuthorValue } from '@/lang/contracts/values';
import type { StartingContext, WorkflowRunContext } from '@/lang/contracts/workflow_run';
import type { ClientState, WorkflowCallOutcome } from '@/lang/contracts/workflow_start';
import { evaluate_action_clientside } from '@/lang/evaluation/node_eval';
import type { Action } from '@/lang/workflow/Action';
import { FrozenState } from '@/lang/workflow/FrozenState';
import { or_throw } from '@/lib';
import { error as log_error, warn } from '@/logger';
import { local_data_retrieve, local_storage_put } from '@/u/client_storage';
import { run_once } from '@/u/shared/async/autorun';
import { ensure_ready, PromiseClass } from '@/u/shared/async/k_async';
import { get_uuid_seed, type SeedRecord } from '@/u/shared/ids';
import { go_on_in_callers } from './custom_workflows';
import { add_error_handling, follow_server_share } from './failures';
import { ResumedElementInstance } from './ResumedElementInstance';
import { read_return } from './return_to_page';
import { type Ending, log_result } from './run_actions';
import { ways_to_server } from './run_context';
import type { WorkflowEngine } from './WorkflowEngine';

type FromOutside = Record<string, unknown>;
/** What was brought from outside, or how the action that has left reads it. */
export type Brought = FromOutside | ((action: Action) => FromOutside);

/** What a run leaves behind when its page is left, under its run id. */
interface WorkflowResumeRecord {
  element_instance: string;
  element_id: string;
  current_wf_params: Record<string, unknown>;
  to_resume: string;
  frozen_state: ClientState;
  run_id: string;
  server_workflow_terminated?: boolean;
  uid_generator: SeedRecord;
  server_outcome_value?: WorkflowCallOutcome;
}

/** Seconds that the page may take to show the element again. */
const TIMEOUT = 30;

/** Goes on at an action that has left the app, with what it has brought back. */
export function resume_local(
  engine: WorkflowEngine,
  context: WorkflowRunContext,
  action: Action,
  from_outside?: FromOutside,
): PromiseClass<Ending> {
  note_resumption(context, action);
  record_draws(context);
  end_stream(context);
  engine.start_server_call([{ context, item: action, send_to_server: from_outside }]);
  share_call(context);
  return go_on(engine, context, action);
}

function go_on(
  engine: WorkflowEngine,
  context: WorkflowRunContext,
  action: Action,
): PromiseClass<Ending> {
  const result = engine
    .resume_action(context, action)
    .then<Ending>((ending) => ending ?? go_on_in_callers(engine, context))
    .then<Ending>((ending) => context.server_initiation_promise?.then(() => ending) ?? ending);
  add_error_handling(engine, context, result);
  // Whoever started the run has long been told that it ended.
  result.then(null, (error) => context.tell_failure?.(error));
  follow_server_share(engine, context, result);
  return result;
}

const note_resumption = ({ log }: WorkflowRunContext, action: Action) =>
  log(`resuming workflow at action ${action.id()} ${action.type()}`);

/** Whoever continues the run draws no number twice. All contexts of the run hold the same generator. */
function record_draws({ uid_generator, UUID_SEED }: WorkflowRunContext): void {
  uid_generator.iterations = UUID_SEED.iterations;
  Object.assign(UUID_SEED, get_uuid_seed(uid_generator));
}

/** One client reads one reply. What the server does from here on, it tells at the end. */
function end_stream(context: WorkflowRunContext): void {
  for (let one: WorkflowRunContext | undefined = context; one; one = one.triggered_by?.caller) {
    Object.assign(one, { stream_client: undefined, should_stream: undefined });
  }
}

/** The new call also carries those that triggered the custom workflow from which the app was left. */
function share_call(context: WorkflowRunContext): void {
  const { server_call_id, server_initiation_promise, server_completion_promise } = context;
  for (let one: WorkflowRunContext | undefined = context; one; one = one.triggered_by?.caller) {
    Object.assign(one, {
      server_call_id,
      server_initiation_promise,
      server_completion_promise,
      server_call_context: '',
      server_workflow_completed: undefined,
      ...ways_to_server(one),
    });
  }
}

export function resume_action(
  engine: WorkflowEngine,
  context: WorkflowRunContext,
  action: Action,
): PromiseClass<Ending> {
  const promise = new PromiseClass<Ending>(undefined, `Resuming ${action.id()}`);
  context.log(`about to resume ${action.type()} ${action.id()}`);
  action.resume(context, (error, result) => {
    if (error != null) {
      promise.reject(error);
      return;
    }
    log_result(context, `successfully resumed ${action.type()}`, action, result);
    const properties = evaluate_action_clientside(action, context);
    promise.resolve(
      context
        .update_from_action(action, properties, result)
        .then(() => engine.run_subsequent_actions(context, action)),
    );
  });
  return promise;
}

/** Stores what the run needs to go on after the page was left, and gives the key to it. */
export function make_resume_key(
  engine: WorkflowEngine,
  context: WorkflowRunContext,
  action: Action,
  server_workflow_terminated?: boolean,
): string | undefined {
  if (!action.next() && !engine.resume_uses_server(action, server_workflow_terminated)) {
    return undefined;
  }
  const outcome = context.server_completion_promise?.inspect();
  if (outcome?.state !== 'fulfilled') {
    warn('bad server outcome before navigation', { state: outcome?.state });
  }
  const { element, run_id, uid_generator, UUID_SEED, frozen_state } = context;
  uid_generator.iterations = UUID_SEED.iterations;
  const { keep, state } = without_secrets(frozen_state.serialize());
  const parameters = dehydrate_wf_params(context, (value) => value?.dehydrate?.() ?? value);
  const record: WorkflowResumeRecord = {
    element_instance: element.dehydrate(),
    element_id: element.element_id(),
    current_wf_params: keep(parameters),
    to_resume: action.id() as string,
    frozen_state: state,
    run_id,
    server_workflow_terminated,
    uid_generator,
    server_outcome_value: outcome?.state === 'fulfilled' ? outcome.value : undefined,
  };
  local_storage_put(run_id, record, true, false, true);
  return run_id;
}

/** As part of another text a shorter one would be found everywhere. */
const SHORTEST_PART = 4;

/**
 * The browser keeps a record in the clear, and for good if nobody comes back. What was typed into
 * password inputs stays out of it: the server has had it.
 */
function without_secrets({ values, element_state, other_data }: ClientState) {
  const { secure_list = [], ...told } = other_data;
  const secrets = secure_list.filter((secret) => secret != null && secret !== '').map(String);
  const holds_secret = (value: unknown): boolean => {
    if (typeof value === 'object' && value !== null) return Object.values(value).some(holds_secret);
    const text = String(value ?? '');
    return secrets.some(
      (secret) => text === secret || (secret.length >= SHORTEST_PART && text.includes(secret)),
    );
  };
  const keep = <T>(record: Record<string, T>) =>
    Object.fromEntries(Object.entries(record).filter(([, value]) => !holds_secret(value)));
  const states = Object.entries(element_state).map(([id, own]) => [id, keep(own)]);
  const state: ClientState = {
    values: keep(values),
    element_state: Object.fromEntries(states),
    other_data: told,
  };
  return { state, keep };
}

/** Takes up a run that a page has left behind. False when there is none under the key. */
export function resume(
  engine: WorkflowEngine,
  resume_key: string,
  brought?: Brought,
): PromiseClass<Ending | false> {
  const record = local_data_retrieve(resume_key) as WorkflowResumeRecord | null;
  if (!record) {
    log_error('Could not resume workflow, was not able to retrieve data', { resume_key });
    return new PromiseClass<Ending | false>(false);
  }
  const action = or_throw().app().action(record.to_resume) as Action;
  const from_outside = typeof brought === 'function' ? brought(action) : brought;
  return run_once(TIMEOUT, () => find_instance(record.element_instance)).then((found) => {
    const { element_instance, element_id, run_id, uid_generator, current_wf_params } = record;
    const element = found ?? new ResumedElementInstance(element_instance, element_id);
    const { page_context_id } = engine;
    const starting: StartingContext = { element, run_id, uid_generator, page_context_id };
    FrozenState.deserialize(starting, record.frozen_state);
    const context = engine.create_context(starting, action.event());
    context.datasources = {
      ...context.datasources,
      get_wf_param: generate_wf_param_datasource(
        rehydrate_tree(or_throw().db_instance(), current_wf_params),
      ),
    };
    note_resumption(context, action);
    const outcome = record.server_outcome_value;
    if (engine.resume_uses_server(action, record.server_workflow_terminated)) {
      const is_done = outcome?.outcome === 'success' || outcome?.outcome === 'redirect';
      const resume_token = is_done ? outcome.resume_token : undefined;
      engine.start_server_call([
        { context, item: action, send_to_server: from_outside, resume_token },
      ]);
    } else {
      context.server_completion_promise = new PromiseClass<WorkflowCallOutcome>(outcome);
      context.server_initiation_promise = new PromiseClass();
    }
    return go_on(engine, context, action);
  });
}

const CELL = /(.*?:[a-zA-Z]+)_group_item_.*?_(\d+):/;

/**
 * Nothing when the page no longer has the element. A list draws its cells as they are scrolled to: it
 * is told to draw as far as the element.
 */
function find_instance(dehydrated: string): AuthorValue {
  const { app_language, db_instance } = or_throw();
  app_language();
  const db = db_instance();
  let walked = '';
  let rest = dehydrated;
  for (let match = CELL.exec(rest); match; match = CELL.exec(rest)) {
    const [whole, list_path = '', index] = match;
    const list = rehydrate_tree(db, walked + list_path);
    if (!list) return null;
    list.message('draw_till', Number(index));
    const { repeating_layout_type, repeating_group_layout } = list;
    const layout =
      repeating_layout_type === 'Table'
        ? list.parent().table_element_layout
        : repeating_group_layout;
    layout?.raw_list_data?.();
    if (layout?.finished_loading_switch) ensure_ready(layout.finished_loading_switch);
    walked += whole;
    rest = rest.slice(match.index + whole.length);
  }
  return rehydrate_tree(db, dehydrated);
}

/** At the start of a page: takes up what its address says was left, and that out of the address. */
export function initialize(engine: WorkflowEngine): void {
  const { location } = or_throw();
  const left = read_return(location.get_query());
  if (left) {
    const url = new URL(location.base_url);
    url.search = '';
    for (const [name, value] of Object.entries(left.query)) {
      if (value !== undefined && value !== null) url.searchParams.set(name, String(value));
    }
    location.set_url_without_refresh({ url: url.href });
    engine.resume(left.resume_key, left.brought);
  }
  engine._initialized.turn();
}
