import { LEGACY_PARAM_ID } from '@/constants/core';
import type { DataSource, DataSources, EvalContext } from '@/lang/contracts/context';
import type { AuthorValue } from '@/lang/contracts/values';
import { UUID } from '@/u/shared/ids';
import { map_values, own } from '@/u/shared/k_object';

/** By parameter id. A function stands for the value that it gives. */
export type WorkflowParameters = Record<string, AuthorValue>;

/** Asks for all parameters at once. */
const ALL = '__ALL__';

const value_of = (parameter: AuthorValue) =>
  typeof parameter === 'function' ? parameter() : parameter;

/** The data source through which expressions read what a workflow was given. */
export const generate_wf_param_datasource =
  (parameters: WorkflowParameters): DataSource =>
  ({ param_id } = {}) =>
    param_id === ALL ? parameters : value_of(own(parameters, param_id));

/** What the evaluated properties of an action hand to the workflow that it starts. */
export function wf_params_from_properties(properties: AuthorValue): WorkflowParameters {
  const { arguments: given, workflow_thing } = properties;
  if (!given) return { [LEGACY_PARAM_ID]: workflow_thing };
  const entries: AuthorValue[] = Object.values(given);
  return Object.fromEntries(entries.map(({ param_id, arg_value }) => [param_id, arg_value]));
}

/** A copy whose expressions read these parameters. */
export function build_duplicate_per_item_context<Context extends EvalContext>(
  context: Context,
  parameters: WorkflowParameters,
): Context & { datasources: DataSources } {
  context.duplicated_from_context = context.object_id;
  context.object_id = UUID();
  context.duplicated_at = 'core_ds_workflow_utilities.build_duplicate_per_item_context';
  const get_wf_param = generate_wf_param_datasource(parameters);
  return { ...context, datasources: { ...context.datasources, get_wf_param } };
}

export function dehydrate_wf_params(
  { datasources }: EvalContext,
  pack: (value: AuthorValue) => unknown,
): Record<string, unknown> {
  const parameters: WorkflowParameters = datasources?.get_wf_param?.({ param_id: ALL }) ?? {};
  return map_values(parameters, (parameter) => pack(value_of(parameter)));
}

/** For the server: what a phone has sent of the parameters. */
export function rehydrate_wf_params(
  sent: { current_wf_item?: unknown; current_wf_params?: Record<string, unknown> },
  unpack: (value: unknown, id: string) => AuthorValue,
): WorkflowParameters {
  const { current_wf_item, current_wf_params = {} } = sent;
  const legacy = current_wf_item === undefined ? {} : { [LEGACY_PARAM_ID]: current_wf_item };
  return map_values<unknown, AuthorValue>({ ...current_wf_params, ...legacy }, unpack);
}
