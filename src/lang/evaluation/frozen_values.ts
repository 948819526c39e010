import type { EvalContext, FrozenState } from '@/lang/contracts/context';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue } from '@/lang/contracts/values';
import { info } from '@/logger';
import { misses_something } from '@/u/shared/async/k_async';
import { on_server } from '@/u/shared/run_environment';

/**
 * Computes a value once in a workflow run, so that all its steps, and the server, see the same. What
 * the phone is told from outside it computes again, unless only a client can know the value.
 */
export function frozen_value(
  frozen_state: FrozenState,
  key: string | null | undefined,
  context: EvalContext,
  type: KtypeObject,
  is_client_state: () => boolean,
  compute: () => AuthorValue,
): AuthorValue {
  if (!key || context.stream_client?.stateIsStream(key, context)) return compute();
  if (frozen_state.has_key(key)) {
    // What a phone has sent need not be of the type.
    if (on_server()) return type.cast(frozen_state.get(key));
    if (is_client_state() || frozen_state.is_trusted(key)) return frozen_state.get(key);
    info('re-checking supplied frozen state');
  }
  const value = compute();
  if (!misses_something()) {
    frozen_state.set(key, value);
    frozen_state.trust(key);
  }
  return value;
}
