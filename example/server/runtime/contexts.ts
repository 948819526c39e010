import { create_context } from '@/client/workflow/run_context';
import { ELEMENT_INSTANCE_DEHYDRATE, ESTATE_PREFIX } from '@/constants/hydration';
import {
  generate_wf_param_datasource,
  rehydrate_wf_params,
} from '@/core/core_datasources/utilities/core_ds_workflow_utilities';
import { parameter_type } from '@/core/core_datasources/utilities/event_parameters';
import { dehydrate_prefix, rehydrate_tree } from '@/db/hydrate';
import type { StartingContext, WorkflowRunContext } from '@/lang/contracts/workflow_run';
import type { ClientState } from '@/lang/contracts/workflow_start';
import type { Root } from '@/lang/elements/Root';
import { get_basic_datasources } from '@/lang/evaluation/page_state';
import { PreviousStep } from '@/lang/evaluation/state_keys';
import { FrozenState } from '@/lang/workflow/FrozenState';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { or_throw } from '@/lib';
import { ExpectedError } from '@/u/shared/errors';
import { backend_place, type ShownElements } from './elements.ts';
import type { Call, Stop } from './host.ts';

/** Only the phone knows these. All else the server finds out for itself: a phone may claim anything. */
const TOLD_BY_PHONE = [
  'PageData_',
  'CurrentPageItem',
  'CurrentCellsIndex',
  'ElementParent',
  'ElementAncestor',
  ESTATE_PREFIX,
  `Message_"${dehydrate_prefix(ELEMENT_INSTANCE_DEHYDRATE)}`,
];
/** To draw that many takes a tenth of a second. A run that nobody has forged draws some dozens. */
const MOST_DRAWS = 1_000_000;
/** Begins the state keys of what steps have given. */
export const RESULT = PreviousStep('');

/** What phones tell of the place in which they evaluate something. */
type Told = Pick<
  Call,
  | 'client_state'
  | 'element_id'
  | 'page_id'
  | 'run_id'
  | 'uid_generator'
  | 'random_seed'
  | 'current_date_time'
  | 'current_wf_params'
>;

/** What the workflow is evaluated with; `stop` tells where its run had left the app. */
export function context_of(
  call: Told,
  event: GenericEvent | null,
  elements: ShownElements,
  stop?: Stop,
): WorkflowRunContext {
  const { client_state, element_id, page_id, run_id, uid_generator, random_seed } = call;
  if ((uid_generator.iterations ?? 0) > MOST_DRAWS) {
    throw new ExpectedError('The run has drawn too many ids');
  }
  const element = event?.is_api_event()
    ? backend_place(event)
    : (elements.find(element_id) ?? elements.find(page_id));
  if (!element) throw new ExpectedError(`The app has no element ${element_id}`);
  const starting: StartingContext = {
    element,
    run_id,
    uid_generator,
    random_seed,
    _current_date_time: new Date(call.current_date_time),
  };
  if (event?.is_api_event()) Object.assign(starting, { is_api: true, event_id: event.id() });
  FrozenState.deserialize(starting, trusted(client_state, stop));
  return with_parameters(create_context(starting, event as GenericEvent), call.current_wf_params);
}

function trusted({ values, ...client_state }: ClientState, stop?: Stop): ClientState {
  const told = stop ? [...TOLD_BY_PHONE, RESULT] : TOLD_BY_PHONE;
  const known = Object.entries(values).filter(([key]) =>
    told.some((start) => key.startsWith(start)),
  );
  return { ...client_state, values: { ...Object.fromEntries(known), ...stop?.results } };
}

export function with_parameters(
  context: WorkflowRunContext,
  sent: Record<string, unknown>,
): WorkflowRunContext {
  const db = or_throw().db_instance();
  const parameters = rehydrate_wf_params({ current_wf_params: sent }, (one, id) =>
    rehydrate_tree(db, one, parameter_type(context.event, id)),
  );
  const datasources = {
    ...get_basic_datasources((context.event ?? context.element.element).root() as Root),
    get_wf_param: generate_wf_param_datasource(parameters),
  };
  return Object.assign(context, { datasources, call_parameters: parameters });
}
