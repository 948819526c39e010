import client_config from '@/client_config';
import { NO_USER } from '@/constants/db';
import { MINUTE_MS } from '@/constants/time';
import { dehydrate_wf_params } from '@/core/core_datasources/utilities/core_ds_workflow_utilities';
import { dehydrate_tree } from '@/db/hydrate';
import { drop_doubtful_results } from '@/db/results/result_cache';
import type { FieldEdits, ObjectUpdates } from '@/db/things/thing_cache';
import type { WorkflowRunContext } from '@/lang/contracts/workflow_run';
import type {
  WorkflowCallOutcome,
  WorkflowServerCall,
  WorkflowStartReply,
  WorkflowStartRequest,
} from '@/lang/contracts/workflow_start';
import { get_page_data } from '@/lang/evaluation/page_state';
import type { Action } from '@/lang/workflow/Action';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { or_throw } from '@/lib';
import { error as log_error } from '@/logger';
import { run_once } from '@/u/shared/async/autorun';
import { PromiseClass } from '@/u/shared/async/k_async';
import { UUID } from '@/u/shared/ids';
import { json_deep_copy, json_parse } from '@/u/shared/k_object';
import { failure_of_call, take_failed_request } from './call_outcomes';
import { is_awaited, loading } from './run_context';
import { named_user, signing_calls } from './signing';
import { undo_skipped } from './skipped_steps';
import { type ChangeRequest, post_change } from './unsaved_changes';
import type { WorkflowEngine } from './WorkflowEngine';

/** The server's share of one run. */
export interface ServerCall {
  context: WorkflowRunContext;
  /** The event; of a run that goes on, the action at which it does. */
  item: GenericEvent | Action;
  /** What the step outside the app has brought. */
  send_to_server?: Record<string, unknown>;
  resume_token?: string;
}

/** A call with what `start_server_call` has given its context. */
interface OpenCall extends ServerCall {
  server_call_id: string;
  initiated: PromiseClass<void>;
  completed: PromiseClass<WorkflowCallOutcome>;
  keep_changes?(): void;
}

/** Seconds until the values that a call tells have to be there. */
const TIMEOUT = 30;
/** After a request, what the platform buffers of it gets the time to leave. */
const TIME_TO_LEAVE = 200;
/** How long later calls are told to wait for this one. */
const LONGEST_OPEN = 5 * MINUTE_MS;

/** Sends the calls of one batch in one request. Their contexts' promises tell what comes of them. */
export function start_server_call(engine: WorkflowEngine, calls: readonly ServerCall[]): void {
  if (!calls.length) return;
  const open = calls.map((call) => open_call(engine, call));
  const stream_client = calls.find(({ context }) => context.should_stream)?.context.stream_client;
  const sent = engine.all_sent_to_server.make(TIMEOUT, 'start_server_call');

  run_once(TIMEOUT, () => build_request(engine, open, !!stream_client)).callback(
    (error, request) => {
      if (error != null || !request) {
        for (const { completed, initiated } of open) {
          completed.reject(error);
          initiated.reject(error);
        }
        sent.turn();
        return;
      }
      const keep_changes = post_change<WorkflowStartReply | string>({
        uri: 'server://workflow/start',
        body: request,
        things: () => open.flatMap(({ context }) => [...context.changed_things]),
        fields: (id) => fields_of(open, id),
        is_secret: holds_secret(request),
        order: place_of(engine, open),
        stream_client,
        cb: (failure, reply) => take_reply(engine, open, failure, as_record(reply)),
      });
      setTimeout(() => sent.turn(), TIME_TO_LEAVE);
      for (const call of open) {
        call.keep_changes = keep_changes;
        call.initiated.resolve();
        forget_when_done(engine, call);
      }
    },
  );
}

/** Calls of one request mostly change other things; later ones have the last word. */
function fields_of(calls: readonly OpenCall[], id: string): FieldEdits | undefined {
  const changes = calls.filter(({ context }) => context.changed_things.has(id));
  const written = changes.map(({ context }) => context.changed_things.fields(id));
  return written.includes(undefined) ? undefined : Object.assign({}, ...written);
}

function open_call(engine: WorkflowEngine, call: ServerCall): OpenCall {
  const id = call.item.id();
  const server_call_id = UUID();
  const initiated = new PromiseClass<void>(undefined, `server call initiated for ${id}`);
  const completed = new PromiseClass<WorkflowCallOutcome>(
    undefined,
    `server call completed for ${id}`,
  );
  initiated.then(null, (error) => completed.reject(error));
  const { stream_client } = call.context;
  completed.callback((error, outcome) =>
    stream_client?.onFinalRes(call.item.event(), error, outcome),
  );
  const open: OpenCall = { ...call, server_call_id, initiated, completed };
  Object.assign(call.context, {
    keep_changes: () => open.keep_changes?.(),
    server_call_id,
    server_call_context: '',
    server_initiation_promise: initiated,
    server_completion_promise: completed,
    server_workflow_completed: undefined,
  });
  if (engine.uses_cookies(call.item.event())) {
    signing_calls.add(server_call_id);
    completed.callback(() => signing_calls.delete(server_call_id));
  }
  engine.all_server_completed.add_promise(completed);
  if (!call.context.should_stream) engine.all_changes_saved.add_promise(completed);
  return open;
}

function build_request(
  engine: WorkflowEngine,
  calls: readonly OpenCall[],
  should_stream: boolean,
): WorkflowStartRequest {
  const { app, current_timezone, current_user, native_bridge } = or_throw();
  return {
    wait_for: json_deep_copy(
      // Who comes behind a change of user waits for its answer here; who passes it can't wait for it there.
      engine.open_server_actions.filter((one) => !signing_calls.has(one.server_call_id)),
    ),
    app_last_change: String(app().last_change()),
    client_breaking_revision: client_config.breaking_revision,
    calls: calls.map(describe_call),
    timezone_offset: new Date().getTimezoneOffset(),
    timezone_string: current_timezone(),
    user_id: named_user(current_user()._id()),
    push_notification_token: native_bridge?.getPushNotificationToken?.(),
    mobile_password_reset_token: native_bridge?.mobilePasswordResetToken,
    should_stream,
  };
}

/**
 * What a user does before he signs out, or in as another, is his: that waits for all others. What a visitor does is
 * whose he turns out to be, and keeps its place.
 */
function place_of(
  engine: WorkflowEngine,
  calls: readonly OpenCall[],
): ChangeRequest<unknown>['order'] {
  const { current_user, user } = or_throw();
  const has_account = user?.get_logged_in_status()?.loggedIn ?? current_user()._id() !== NO_USER;
  const changes_user = calls.some((one) => signing_calls.has(one.server_call_id));
  return {
    changes_user,
    signs_in: calls.some(({ item }) => engine.uses_account(item.event())),
    waits_for: !changes_user ? 'edits' : has_account ? 'all' : 'replies',
    is_awaited: () => calls.some(({ completed }) => is_awaited(completed)),
  };
}

/** What was typed into password inputs, or a way to choose a new password. */
const holds_secret = ({ calls, mobile_password_reset_token }: WorkflowStartRequest): boolean =>
  !!mobile_password_reset_token ||
  calls.some(({ client_state }) => !!client_state.other_data.secure_list?.length);

function describe_call(call: OpenCall): WorkflowServerCall {
  const { context, item, server_call_id } = call;
  const { element } = context;
  return {
    client_state: context.frozen_state.get_client_state(),
    run_id: context.run_id,
    server_call_id,
    item_id: item.id() as string,
    element_id: element?.element.id(),
    page_id: element?.root_instance()?.element_id(),
    additional_parameters: call.send_to_server,
    resume_token: call.resume_token,
    uid_generator: context.uid_generator,
    random_seed: context.random_seed,
    current_date_time: get_page_data('Current Date/Time', context).getTime(),
    current_wf_params: dehydrate_wf_params(context, dehydrate_tree),
  };
}

function forget_when_done(engine: WorkflowEngine, { server_call_id, completed }: OpenCall): void {
  const forget = () => {
    const open = engine.open_server_actions;
    engine.open_server_actions = open.filter((one) => one.server_call_id !== server_call_id);
    return open.filter((one) => one.server_call_id === server_call_id);
  };
  const limit = setTimeout(() => {
    const dropped = forget();
    if (!dropped.length) return;
    const { state } = completed.inspect();
    log_error('MANUALLY REMOVING SERVER_CALL_ID', { server_call_id, dropped, state });
  }, LONGEST_OPEN);
  completed.callback(() => {
    clearTimeout(limit);
    forget();
  });
}

/** The server was asked to stream, and has answered as a whole: that arrives as a text. */
const as_record = (reply?: WorkflowStartReply | string): WorkflowStartReply | undefined =>
  typeof reply === 'string' ? json_parse(reply, true) : reply;

function take_reply(
  engine: WorkflowEngine,
  calls: readonly OpenCall[],
  failure: unknown,
  reply: WorkflowStartReply | undefined,
): void {
  if (failure != null) {
    const item_ids = calls.map(({ item }) => item.id());
    take_failed_request(failure, item_ids);
  }
  const answered = calls.map((call) => ({
    ...call,
    error: failure ?? failure_of_call(reply, call.server_call_id),
  }));
  // Steps that are still to be done here would count on top of what the server's have left.
  for (const { context, error } of answered) {
    if (error == null) note_completion(context);
  }
  load_updates(reply?.object_updates, () => {
    for (const { completed, context, server_call_id, error } of answered) {
      if (error != null) {
        completed.reject(error);
        continue;
      }
      const outcome = reply?.[server_call_id] as WorkflowCallOutcome;
      const { changed_things, tell_failure } = context;
      undo_skipped(
        changed_things,
        (id) => changed_things.fields(id),
        reply?.object_updates,
        (gone) => tell_failure?.(gone),
      );
      completed.resolve(outcome);
      const { next_url } = outcome;
      if (outcome.outcome === 'redirect' && next_url) engine.follow_redirect(context, next_url);
    }
  });
}

/** Of a run that goes on in a custom workflow, the call also carries those that have triggered it. */
function note_completion(context: WorkflowRunContext): void {
  for (let one: WorkflowRunContext | undefined = context; one; one = one.triggered_by?.caller) {
    one.server_workflow_completed = true;
  }
}

/** What the server alone has made or changed counts in the lists and numbers that the next step reads. */
function load_updates(updates: ObjectUpdates | undefined, go_on: () => void): void {
  const db = or_throw().db_instance();
  const changed = Object.keys(updates ?? {});
  const unknown = changed.filter((id) => !db._get_newest_key(id).is_turned());
  const changed_there = changed.filter((id) => !db.local_changes.has(id));
  db.ensure_object_updates(updates);
  const new_here = [...new Set([...unknown, ...changed_there])]
    .map((id) => db._get_newest_key(id))
    .filter((key) => !key.is_turned());
  if (!new_here.length) {
    go_on();
    return;
  }
  loading(new_here, () => drop_doubtful_results(db)).callback(go_on);
}
