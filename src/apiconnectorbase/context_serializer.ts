import type { EvalContext } from '@/lang/contracts/context';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { PromiseClass } from '@/u/shared/async/k_async';
import { timestamp } from '@/u/shared/dates';

/** What the app's server needs of a context to evaluate expressions in it. */
export interface SerializedContext {
  client_state: Record<string, AuthorValue>;
  element_id?: string;
  random_seed?: string | number;
  /** Milliseconds. */
  current_date_time: number;
  /** Minutes from local time to UTC, and the zone's name. */
  timezone_offset: number;
  timezone_string: string;
  inputs_must_be_valid?: boolean;
  [member: string]: AuthorValue;
}

/** The values on the device are not part of it yet: `client_state` is empty. */
export function serialize_context(
  context: EvalContext,
  _node?: AuthorValue,
): PromiseClass<SerializedContext> {
  const promise = new PromiseClass<SerializedContext>(undefined, 'Serializing a context');
  promise.resolve({
    client_state: {},
    element_id: context.element?.element_id(),
    random_seed: context.random_seed,
    current_date_time: context._current_date_time?.getTime() ?? timestamp(),
    timezone_offset: new Date().getTimezoneOffset(),
    timezone_string: or_throw().current_timezone(),
    inputs_must_be_valid: context.inputs_must_be_valid,
  });
  return promise;
}
