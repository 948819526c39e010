/*
 * Packs an evaluation context into plain values for a request to the server. It works on a copy
 * with an id of its own, freezes what the given node reads, and builds the result once that freeze
 * is done.
 */
import { dehydrate_wf_params } from '@/core/core_datasources/utilities/core_ds_workflow_utilities';
import { dehydrate_tree } from '@/db/hydrate';
import type { SerializedContext } from '@/lang/contracts/api_call';
import type { EvalContext } from '@/lang/contracts/context';
import type { StartingContext } from '@/lang/contracts/workflow_run';
import type { AppNode } from '@/lang/nodes';
import { FrozenState } from '@/lang/workflow/FrozenState';
import { or_throw } from '@/lib';
import { PromiseClass } from '@/u/shared/async/k_async';
import { UUID } from '@/u/shared/ids';
import { get_page_data } from './page_state';

/**
 * What the app's server needs to evaluate in this context. With a node, all that this reads is told,
 * once it is there. The context itself stays as it is.
 */
export function serialize_context(
  context: EvalContext,
  node?: AppNode | null,
): PromiseClass<SerializedContext> {
  const copy = {
    ...context,
    duplicated_from_context: context.object_id,
    object_id: UUID(),
    duplicated_at: 'context_serializer.serialize_context',
  } as StartingContext;
  // A new frozen state is made over the copy, not over the caller's context.
  const frozen_state = copy.frozen_state ?? new FrozenState(copy);
  const frozen = node ? frozen_state.freeze_node(node) : new PromiseClass<void>();
  // The client state is read only after freezing; read earlier, it could lack values the node
  // needs. Times go as numbers: the date in milliseconds, and the offset in minutes with the sign
  // of getTimezoneOffset(), so two hours ahead of UTC gives -120.
  return frozen.then(() => ({
    client_state: frozen_state.get_client_state(),
    element_id: copy.element?.element_id(),
    uid_generator: copy.uid_generator,
    random_seed: copy.random_seed,
    current_date_time: get_page_data('Current Date/Time', copy).getTime(),
    timezone_offset: new Date().getTimezoneOffset(),
    timezone_string: or_throw().current_timezone(),
    inputs_must_be_valid: copy.inputs_must_be_valid,
    advanced_search: copy.advanced_search,
    constraint_messsage: copy.constraint_messsage,
    current_wf_params: dehydrate_wf_params(copy, dehydrate_tree),
    event_id: copy.event?.id(),
  }));
}
