import type { EvalContext } from '@/lang/contracts/context';
import type { AuthorValue } from '@/lang/contracts/values';
import { UUID } from '@/u/shared/ids';

/** A copy of the context in which expressions speak of the thing that the action changes. */
export const with_injected_thing = (
  context: EvalContext,
  action_type: string,
  type: string,
  thing: () => AuthorValue,
): EvalContext => ({
  ...context,
  duplicated_from_context: context.object_id,
  object_id: UUID(),
  duplicated_at: `${action_type}::preprocess_properties`,
  datasources: {
    ...context.datasources,
    injected_value: thing,
    injected_value_ktype: () => type,
  },
});
