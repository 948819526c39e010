import type { EvalContext } from '@/lang/contracts/context';
import type { AuthorValue } from '@/lang/contracts/values';

/** The value that the workflow run already has under the key, else the computed one. */
export function fromFrozenStateOr<T = AuthorValue>(
  context: EvalContext,
  key: string,
  compute: () => T,
): T {
  const { frozen_state } = context;
  return frozen_state?.has_key(key) ? frozen_state.get(key) : compute();
}
