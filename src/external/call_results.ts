import { API_CONNECTOR } from '@/constants/known_plugins';
import { when_user_changes } from '@/db/current_uid';
import { dehydrate_tree } from '@/db/hydrate';
import { StaticObject } from '@/db/values/StaticObject';
import type { AskedCall, CallOutcome } from '@/lang/contracts/service';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { warn } from '@/logger';
import { is_retryable, is_unanswered } from '@/shared/is_retryable';
import { Dependency } from '@/u/shared/async/dependency';
import {
  ensure_ready,
  type Key,
  MakeKey,
  misses_something,
  PromiseClass,
} from '@/u/shared/async/k_async';
import { LONGEST_TIMER } from '@/u/shared/async/keys';
import { run_outside } from '@/u/shared/async/reactive_state';
import { ensure_kestro_error } from '@/u/shared/errors';
import { get_or_make } from '@/u/shared/get_or_make';
import { is_edit_mode } from '@/u/shared/run_environment';
import type { ExternalCall } from './ExternalCall';
import { CallStreamClient } from './streams/CallStreamClient';

/**
 * What is known of one call, made with certain arguments. A key that is not turned yet stands for a
 * call on its way; without a key, the next read makes the call.
 */
class CallResult {
  readonly hash: string;
  /** Read by all who read the result. */
  readonly dependency = Dependency();
  key?: Key;
  /** Given by a reply that was made with these very arguments. */
  stored?: { value: AuthorValue };
  /** Given for these arguments; the server may have put others in their place. */
  fetched?: { value: AuthorValue };
  failure?: { error: unknown };
  stream?: CallStreamClient;
  /** So often the server has named other properties than it was sent. */
  mismatches = 0;
  /** So often in a row the call has failed in a way that may pass. */
  attempts = 0;
  /** Makes the call again before its time. */
  try_again?: () => void;

  constructor(hash: string) {
    this.hash = hash;
  }

  /** The next read makes the call anew, and so do those who read it now. */
  forget(): void {
    const { key } = this;
    this.key = undefined;
    this.stored = undefined;
    this.fetched = undefined;
    this.failure = undefined;
    this.stream = undefined;
    this.try_again = undefined;
    key?.turn();
    this.dependency.invalidate();
  }
}

const results = new Map<string, CallResult>();

// They may be meant for this user alone, and some are told by the server's knowledge of him.
when_user_changes(() => {
  for (const result of results.values()) result.forget();
});

/** Somebody has signed in at a service: what it has refused may be granted now. */
export function try_failed_calls(): void {
  for (const result of results.values()) {
    if (!result.try_again) continue;
    result.attempts = 0;
    result.try_again();
  }
}

export function invalidate_call_results(hashes: readonly string[]): void {
  for (const hash of hashes) results.get(hash)?.forget();
}

/** Two reads with the properties in another order are two calls: services know the hashes. */
function hash_of({ full_name }: ExternalCall, { prev, properties, authentication }: AskedCall) {
  return JSON.stringify(dehydrate_tree({ full_name, prev, properties, authentication }));
}
const result_of = (hash: string): CallResult =>
  get_or_make(results, hash, () => new CallResult(hash));

/** Reactive. Many who ask the same share one call. */
export function read_call(call: ExternalCall, asked: AskedCall): AuthorValue {
  const { current_eval_node, _raw } = asked.call_location ?? {};
  if (call.service.name === API_CONNECTOR && !is_edit_mode() && !current_eval_node) {
    warn('oddly missing current_eval_node in call.execute', { _raw });
  }
  // What it would be called with is not complete yet.
  if (misses_something()) return null;

  const hash = hash_of(call, asked);
  const result = result_of(hash);
  result.dependency.register();
  call.service.notify_call_was_hashed?.(hash, asked.properties ?? {});
  if (!result.key) run_outside(() => fetch(call, asked, result));

  const { key, stream } = result;
  if (stream) {
    stream.dependency.register();
    return stream.getRes();
  }
  if (!ensure_ready(key as Key)) return null;
  if (result.failure) throw result.failure.error;
  return (result.stored ?? result.fetched)?.value;
}

function fetch(call: ExternalCall, asked: AskedCall, result: CallResult): void {
  const key = MakeKey(null, `Call.execute key for ${result.hash}`);
  const stream_client = call.get_property('is_stream', true)
    ? new CallStreamClient(call)
    : undefined;
  result.key = key;
  result.stream = stream_client;
  const made = new PromiseClass(() => call._execute_async({ ...asked, stream_client }));
  made.callback((error, outcome) => {
    stream_client?.dependency.invalidate();
    // Forgotten meanwhile: the reply belongs to another user, or to what was true before.
    if (result.key !== key) return;
    result.stream = undefined;
    if (error == null) keep(call, asked, result, outcome);
    else {
      result.failure = { error };
      if (may_pass(error)) try_again_later(result, key);
    }
    key.turn();
  });
}

function keep(
  call: ExternalCall,
  asked: AskedCall,
  result: CallResult,
  { ret, properties = asked.properties }: Partial<CallOutcome> = {},
): void {
  result.fetched = { value: ret };
  const made = result_of(hash_of(call, { ...asked, properties }));
  made.stored = { value: ret };
  made.key ??= MakeKey(null, 'Call.execute server_hash');
  made.key.turn();
  const refusal = refusal_in(ret);
  if (refusal && passes(refusal.status)) try_again_later(made, made.key);
  else made.attempts = 0;
  if (made === result) return;

  // What the app's server sees may differ for a moment: the next read asks it again.
  result.mismatches++;
  const { key } = result;
  const forget = () => {
    if (result.key !== key) return;
    result.fetched = undefined;
    if (!result.stored) result.key = undefined;
  };
  setTimeout(forget, result.mismatches === 1 ? 1 : growing_delay(result.mismatches));
}

/** Milliseconds: 20 seconds for the second time, then always twice as long. */
const growing_delay = (times: number) => Math.min(2 ** times * 5000, LONGEST_TIMER);

/** Logins, rights and patience: services refuse by these what they may grant later. */
const PASSING_REFUSALS = [401, 403, 408, 425, 429];

/** There was no answer; or one that the same question may not get again. */
const passes = (status = 0): boolean =>
  !status || status >= 500 || PASSING_REFUSALS.includes(status);

function may_pass(failure: unknown): boolean {
  const error = ensure_kestro_error(failure);
  const { statusCode, code } = error.args as { statusCode?: number; code?: string };
  if (is_unanswered(error)) return true;
  if (statusCode !== undefined) return passes(statusCode);
  return is_retryable(error) || NETWORK_FAILURE.test(code ?? '');
}
const NETWORK_FAILURE = /^E[A-Z_]+$/;

/** Some calls give a refusal as their value; those that stream, in its fields. */
function refusal_in(value: AuthorValue): { status?: number } | undefined {
  if (value?.returned_an_error) return { status: value.error?.status_code };
  const fields = value instanceof StaticObject ? value.data?.fields : undefined;
  return fields?._returned_an_error ? { status: fields._error_status_code } : undefined;
}

/** Makes the call again for those who still read it then. */
function try_again_later(result: CallResult, key: Key): void {
  const try_again = () => {
    if (result.key === key) result.forget();
  };
  result.try_again = try_again;
  result.attempts++;
  setTimeout(try_again, growing_delay(result.attempts + 1));
  const { location } = or_throw();
  if (!location.is_online()) location.once_online(try_again);
}
