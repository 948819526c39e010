/*
 * Reads what a workflow was handed at its start. The type is looked up by param_id among the
 * parameters of the event, which is found through the node in the definition and through the
 * context at run time. The value comes from the context's get_wf_param. The filter ties the source
 * to workflows whose event has something to give.
 */
import { LEGACY_PARAM_ID } from '@/constants/core';
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import type { AuthorValue } from '@/lang/contracts/values';
import * as state_keys from '@/lang/evaluation/state_keys';
import * as ktypes from '@/lang/ktypes';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { or_throw } from '@/lib';
import * as logger from '@/logger';
import { event_of, is_error_event, parameter_type } from './utilities/event_parameters';
import { IN_WORKFLOWS } from './utilities/in_workflows';

/** What the workflow was started with: the value of one of its event's parameters, or the error. */
export const CurrentWorkflowItem: DatasourcePlugin = {
  field_names: { param_id: { default: LEGACY_PARAM_ID } },
  get_ktype: (get_property, node) => parameter_type(event_of(node), get_property('param_id')),
  get_runmode_ktype(_stored, { event, event_id }, { param_id }) {
    if (!event && event_id) logger.verbose('Missing event!!', { event_id });
    // An event given directly wins; the app is asked by event_id only when there is none.
    return parameter_type(event ?? or_throw().app().event(event_id), param_id);
  },
  // A context without get_wf_param gives null, which still goes through the type's cast.
  evaluate: (properties, { datasources }, ktype) =>
    ktype.cast(datasources?.get_wf_param?.(properties) ?? null),
  get_unique_string: () => state_keys.CurrentWorkflowItem(),

  display(get_property, node) {
    const event = event_of(node);
    if (event && is_error_event(event)) return 'Current Workflow Error';
    const declared = event
      ?.get_custom_parameters()
      .findLast(({ param_id }) => param_id === get_property('param_id'));
    if (declared) return declared.param_name;
    const type = event?.get_static_property('custom_event_data_type');
    if (type) return `Current Workflow's ${ktypes.get(type).display()}`;
    return `[not found: properties.${get_property('param_name') ?? 'Workflow Thing'}]`;
  },
  fields: () => [{ param_id: 'param_id' }],
  ...IN_WORKFLOWS,
  get_required_visible_id: (node) =>
    `${event_of(node)?.id()}.${node.get_static_property('param_id')}`,
  additional_context_filter({ properties }, { owner_type, owner_node }) {
    const event: GenericEvent | undefined = owner_node?.event?.();
    if (!event) return false;
    // With properties, one stored use is judged: a param_id that isn't declared passes, a declared
    // one needs a name.
    if (properties) {
      const declared = event
        .get_custom_parameters()
        .find(({ param_id }) => param_id === properties.param_id);
      return is_workflow(owner_type) && (!declared || !!declared.param_name);
    }
    // Without properties, a backend workflow qualifies only if it recurs.
    if (owner_type === 'BackendWorkflow') return event.type() === 'RecurringEvent';
    return owner_type === 'Workflow' && hands_something_over(event);
  },
};

const is_workflow = (owner_type: AuthorValue) =>
  owner_type === 'Workflow' || owner_type === 'BackendWorkflow';

/**
 * The text 'null' as data type counts the same as no data type at all.
 */
const hands_something_over = (event: GenericEvent) =>
  is_error_event(event) ||
  (event.get_static_property('custom_event_data_type') ?? 'null') !== 'null';
