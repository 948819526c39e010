import { NO_USER } from '@/constants/db';
import { ERROR_SOURCES } from '@/constants/workflow';
import { tell_uncaught_error } from '@/core/core_events/uncaught_errors';
import { _uid, is_other_user, when_user_changes } from '@/db/current_uid';
import { DelayedStore } from '@/db/on_device/delayed_store';
import { getUnsavedChangePrefix } from '@/db/storage_prefixes';
import {
  type FieldEdits,
  read_edit,
  restore_edit,
  type UnsavedEdit,
  undo_change,
} from '@/db/things/thing_cache';
import type { WorkflowStartRequest } from '@/lang/contracts/workflow_start';
import { or_throw } from '@/lib';
import { offlineSupportEnabled } from '@/mobile/offline_support';
import { go_on_as, name_of_run, type StreamClient } from '@/mobile/services/request_options';
import type { RequestOptions } from '@/mobile/services/server_request';
import { on_visibility_change } from '@/platform/visibility';
import { canonicalizeLiveVersion } from '@/shared/version_control/multiple_live_versions';
import { autorun_top, Watcher } from '@/u/shared/async/autorun';
import { PromiseClass } from '@/u/shared/async/k_async';
import { UserError } from '@/u/shared/errors';
import { UUID } from '@/u/shared/ids';
import { error_of_saving, failure_of_call, take_failed_request } from './call_outcomes';
import { named_user, signing_calls } from './signing';
import { undo_skipped } from './skipped_steps';

/*
 * What users change goes to the server in the order in which they did it. A phone keeps each request
 * until it is answered, with the things as they look meanwhile: who closes the app before the
 * connection is back finds all of it at the next start, which sends the requests first.
 */

export interface ChangeRequest<Reply> {
  uri: string;
  body: object;
  /** Ids of the things that the user sees changed already. More may come until the reply does. */
  things: () => Iterable<string>;
  /** What the change itself has written into one of them. */
  fields?: (id: string) => FieldEdits | undefined;
  /** It holds a password, and is not to be found on the device. */
  is_secret?: boolean;
  /** Its place among the others. */
  order: Pick<
    RequestOptions,
    'is_edit' | 'changes_user' | 'signs_in' | 'waits_for' | 'needs_replies' | 'is_awaited'
  >;
  stream_client?: StreamClient;
  // biome-ignore lint/suspicious/noExplicitAny: whoever asks knows which errors to expect.
  cb: (error: any, reply?: Reply) => void;
}

interface KeptRequest {
  uri: string;
  /** By its calls and the name the server knows the request when it comes again. */
  body: string;
  fiber_id: string;
  /** The name of the app's run: the server may know a visitor by it alone. */
  run?: string;
  user_id: string;
  edits: UnsavedEdit[];
  /** Somebody signs in or out. */
  changes_user?: boolean;
  /** He signs out: what he has done meanwhile comes first. */
  is_last?: boolean;
  /** It waits for the answer to a sign-in that is not kept: without that nobody knows whose it is. */
  needs_sign_in?: boolean;
}

const store = new DelayedStore(warn_of_full_store);
interface SentRequest {
  /** As it was sent first. */
  text: string;
  read(): KeptRequest;
}

/** By their keys: the kept requests that this run of the app has sent, or is about to. */
const on_their_way = new Map<string, SentRequest>();
/** The names of sign-ins that hold a password, until they are answered. */
const unkept_sign_ins = new Set<string>();

function keep(key: string): void {
  const sent = on_their_way.get(key);
  if (sent) store.write(key, sent.read);
}

function keep_all(): void {
  for (const key of on_their_way.keys()) keep(key);
}

/** Gives what is to be called when more things have changed. */
export function post_change<Reply>(change: ChangeRequest<Reply>): () => void {
  const { uri, body, things, fields, is_secret, order, stream_client, cb } = change;
  const fiber_id = UUID();
  const key = is_secret || !keeps_changes() ? undefined : next_key();
  const text = key ? JSON.stringify(body) : '';
  const user_id = named_user(current_uid());
  const sign_ins = [...unkept_sign_ins];
  const read = (): KeptRequest => {
    const db = or_throw().db_instance();
    const edits = [...new Set(things())].flatMap((id) => {
      const edit = read_edit(db, id);
      if (edit && fields) edit.fields = fields(id);
      return edit ?? [];
    });
    const { changes_user, signs_in, waits_for } = order;
    const only_changes_user = changes_user && !edits.length;
    return {
      uri,
      body: without_failed_calls(text),
      fiber_id,
      run: name_of_run(),
      user_id,
      edits,
      changes_user,
      is_last: waits_for === 'all' && !signs_in,
      needs_sign_in: !only_changes_user && sign_ins.some((one) => unkept_sign_ins.has(one)),
    };
  };

  if (key) {
    on_their_way.set(key, { text, read });
    keep(key);
    // The app may be gone a moment later. What the user sees of the change is entered then.
    store.write_now();
    keep(key);
  }
  const { unanswered_changes } = or_throw().db_instance();
  unanswered_changes.add(things);
  const take_reply = (error: unknown, reply?: Reply) => {
    unanswered_changes.delete(things);
    if (error != null) note_failed_calls(body);
    if (key && !comes_again(error)) forget(key);
    if (unkept_sign_ins.delete(fiber_id)) keep_all();
    cb(error, reply);
  };
  if (order.signs_in && !key) unkept_sign_ins.add(fiber_id);
  or_throw().location.post(uri, body, take_reply, {
    fiber_id,
    stream_client,
    changes_data: true,
    is_kept: !!key,
    renew_body: without_failed_calls,
    ...order,
  });
  return () => key && keep(key);
}

/** For the start of the app. `later` runs what nobody waits for. */
export function follow_unsaved_changes(later = (run: () => void): unknown => run()): void {
  const resend = () => resend_changes(later);
  resend();
  when_user_changes(resend);
  on_visibility_change((is_visible) => {
    // The system may end an app that nobody sees. What was just typed is entered first.
    if (!is_visible) setTimeout(() => store.write_now());
  });
}

/**
 * Takes up what an earlier run of the app has left. It is sent for the user who has made it, or for
 * whom a visitor has turned out to be. Another user is not to find it.
 */
function resend_changes(later: (run: () => void) => unknown): void {
  if (!keeps_changes()) return;
  const now = current_uid();
  const found: Found[] = [];
  for (const key of kept_keys()) {
    if (on_their_way.has(key)) continue;
    const kept = store.read<KeptRequest>(key);
    if (kept && !is_other_user(kept.user_id, now)) found.push([key, kept]);
    else if (!kept || now !== NO_USER) store.remove(key);
  }
  const run = found[0]?.[1].run;
  if (run && now === NO_USER) go_on_as(run);
  const nobodys = found.filter(([, { needs_sign_in }]) => needs_sign_in);
  for (const [key] of nobodys) store.remove(key);
  if (nobodys.length) later(() => tell(new UserError(null, SIGNED_IN_TOO_LATE)));
  const theirs = found.filter(([, { needs_sign_in }]) => !needs_sign_in);
  for (const [key, kept] of in_order(theirs)) resend(key, kept);
}

type Found = [key: string, kept: KeptRequest];

/** Who has gone on behind "Sign out" without a connection has done that as the one he was, until the next sign-in. */
function in_order(found: readonly Found[]): Found[] {
  const ordered: Found[] = [];
  const sign_outs: Found[] = [];
  for (const one of found) {
    const [, { is_last, changes_user }] = one;
    if (is_last) {
      sign_outs.push(one);
      continue;
    }
    if (changes_user) ordered.push(...sign_outs.splice(0));
    ordered.push(one);
  }
  return [...ordered, ...sign_outs];
}

function resend(key: string, kept: KeptRequest): void {
  const { uri, body, fiber_id, edits, is_last, changes_user = is_last } = kept;
  const { db_instance, location, workflow } = or_throw();
  const db = db_instance();
  for (const edit of edits) restore_edit(db, edit);
  const changed = () => edits.map(({ id }) => id);
  db.unanswered_changes.add(changed);
  const read = () => ({ ...kept, body: without_failed_calls(body) });
  on_their_way.set(key, { text: body, read });
  // Nobody reads its steps any more.
  const request = { ...JSON.parse(body), should_stream: undefined };
  const answered = new PromiseClass<unknown>(undefined, `sending ${uri} again`);
  workflow.all_server_completed.add_promise(answered);
  workflow.all_changes_saved.add_promise(answered);
  if (changes_user) signing_calls.add(fiber_id);
  answered.callback((error, reply) => {
    signing_calls.delete(fiber_id);
    if (!comes_again(error)) forget(key);
    db.unanswered_changes.delete(changed);
    const failure = error ?? take_reply(request, reply, edits);
    if (error != null) {
      note_failed_calls(request);
      take_failed_request(error, [uri]);
    }
    if (failure == null) return;
    for (const { id, fields } of edits) undo_change(db, id, fields);
    tell(error_of_saving(failure));
  });
  location.post(uri, request, answered.make_cb(), {
    fiber_id,
    changes_data: true,
    is_kept: true,
    renew_body: without_failed_calls,
    comes_again: true,
    is_edit: !request.calls,
    changes_user,
    waits_for: is_last ? 'all' : changes_user || !request.calls ? 'replies' : 'edits',
  });
}

/** The server doesn't know the version of the app yet that runs here: the next start asks it again. */
const comes_again = (error: unknown) => (error as Error | null)?.message === 'BAD_REVISION';

/** The server has refused the whole request of these calls, and may never have heard of them. */
const failed_calls = new Set<string>();

function note_failed_calls({ calls = [] }: Partial<WorkflowStartRequest>): void {
  for (const { server_call_id } of calls) {
    failed_calls.add(server_call_id);
    // The next run of the app knows nothing of them.
    for (const [key, { text }] of on_their_way) if (text.includes(server_call_id)) keep(key);
  }
}

/** The server would wait for them before it runs later ones, half a minute each time. */
function without_failed_calls(body: string): string {
  if (!failed_calls.size) return body;
  const request: Partial<WorkflowStartRequest> = JSON.parse(body);
  const wait_for = request.wait_for?.filter((call) => !failed_calls.has(call.server_call_id));
  if (wait_for?.length === request.wait_for?.length) return body;
  return JSON.stringify({ ...request, wait_for });
}

/** The reply tells the versions of what was written: that of workflows beside how each has ended. */
function take_reply(
  { calls }: Partial<WorkflowStartRequest>,
  reply: AnyReply,
  edits: readonly UnsavedEdit[],
): unknown {
  const updates = calls ? reply?.object_updates : reply;
  or_throw().db_instance().ensure_object_updates(updates);
  const failures = calls?.map(({ server_call_id }) => failure_of_call(reply, server_call_id));
  const failure = failures?.find(Boolean);
  if (!failure) {
    const fields = new Map(edits.map((edit) => [edit.id, edit.fields]));
    undo_skipped(fields.keys(), (id) => fields.get(id), updates, tell);
  }
  return failure;
}

// biome-ignore lint/suspicious/noExplicitAny: of either kind.
type AnyReply = any;

const tell = (error: unknown) => tell_uncaught_error(error, ERROR_SOURCES.ELEMENT_WORKFLOW);

// On the device.

const SIGNED_IN_TOO_LATE =
  'The app was closed before you were signed in. What you did after that was not saved: please sign in, and do it again.';

const NO_ROOM =
  'This device has no room left. Keep the app open until it is connected again, or what you change now is lost.';
let is_warning = false;

/** Who is online loses nothing: what he changes is on its way. */
function warn_of_full_store(): void {
  if (is_warning) return;
  is_warning = true;
  const { location } = or_throw();
  const offline = autorun_top(() => Watcher(() => !location.is_online()));
  offline.once_condition(true, () => {
    if (on_their_way.size) tell(new UserError(null, NO_ROOM));
    offline.destroy();
    location.once_online(() => {
      is_warning = false;
    });
  });
}

/** A temporary database is gone at the next start. */
const keeps_changes = (): boolean =>
  offlineSupportEnabled() && !or_throw().db_instance().cur_temp_db();

const current_uid = (): string => _uid.dangerously_peek() ?? NO_USER;

/** At once: after an answered log-out the app may end, and who then signs in would be undone by it. */
function forget(key: string): void {
  on_their_way.delete(key);
  store.remove(key);
  store.write_now();
}

const prefix = (): string => {
  const { appname, app_version } = or_throw().db_instance();
  return getUnsavedChangePrefix(appname, canonicalizeLiveVersion(app_version));
};

/** The oldest first. */
const kept_keys = (): string[] => {
  const begin = prefix();
  return store
    .keys()
    .filter((key) => key.startsWith(begin))
    .sort();
};

let latest: number | undefined;

/** Keys are numbered: the device's clock may be set back. */
function next_key(): string {
  const begin = prefix();
  latest ??= Number(kept_keys().at(-1)?.slice(begin.length) ?? 0);
  latest++;
  return begin + String(latest).padStart(12, '0');
}
