import { DETECT_FIELD_NAMES } from '@/constants/lang';
import type { ActionDefinition } from '@/lang/contracts/action';
import type { EvalContext } from '@/lang/contracts/context';
import type { FieldNames } from '@/lang/contracts/fields';
import type { AuthorValue, JSONNode } from '@/lang/contracts/values';
import {
  type EnhancedArray,
  from_raw_array,
  type NodeFilter,
  new_expression,
  to_raw,
} from '@/lang/nodes';
import { or_throw } from '@/lib';
import { traceSpan } from '@/monitoring/apm';
import { WorkflowObject } from './WorkflowObject';
import { find_my_expressions } from './workflow_utils';

/** One step of a workflow. What it does is told by the definition of its type. */
export class Action extends WorkflowObject {
  readonly A: ActionDefinition;

  constructor(json: JSONNode) {
    super(json);
    const { load_plugin, plugin_prefixes } = or_throw();
    const type = this.type();
    this.A = (type && load_plugin(`${plugin_prefixes.action}${type}`, true)) || { field_names: {} };
  }

  override field_names(): FieldNames {
    const { field_names } = this.A;
    return field_names === DETECT_FIELD_NAMES
      ? DETECT_FIELD_NAMES
      : { condition: {}, ...field_names };
  }
  find_expressions(filter?: NodeFilter): EnhancedArray {
    return from_raw_array(this.json, new_expression, find_my_expressions(to_raw(this), filter));
  }
  override preprocess_properties(properties: AuthorValue, context: EvalContext): AuthorValue {
    const preprocess = this.A.preprocess_properties?.bind(this.A);
    if (!preprocess) return properties;
    const attributes = { 'workflow.action.id': this.id(), 'workflow.action.type': this.type() };
    return traceSpan('preprocess action properties', attributes, () =>
      preprocess(properties, this, context),
    );
  }

  check_use_visible(): boolean {
    return !!this.A.check_use_visible;
  }
  needs_clientside_properties(): boolean {
    return !!(this.A.run || this.A.data_to_refresh);
  }
  requires_server(): boolean {
    const { requires_server, server_method } = this.A;
    return typeof requires_server === 'function' ? requires_server() : !!server_method;
  }
  does_fall_back_to_server(): boolean {
    return !!this.A.fall_back_to_server && this.requires_server();
  }
}
