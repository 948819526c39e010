import type { Expression } from '@/lang/expressions/Expression';
import {
  AppNode,
  type EnhancedArray,
  filter_array,
  from_raw_array,
  type NodeFilter,
  new_event,
  new_expression,
  raw_array_node,
  to_raw,
} from '@/lang/nodes';
import type { APIEventObject } from './WorkflowObject';
import { event_find_expressions } from './workflow_utils';

/** The root of the workflows that run on the app's server, as a view is of those on the phone. */
export class API extends AppNode {
  override id(): string {
    return 'api';
  }
  override type(): string {
    return 'API';
  }
  name(): string {
    return 'Backend workflows';
  }
  display(): string {
    return this.name();
  }
  override get_changelog_type(): string {
    return 'Backend Workflow';
  }
  override root(): this {
    return this;
  }
  parent(): null {
    return null;
  }
  is_api(): boolean {
    return true;
  }
  is_page(): boolean {
    return false;
  }
  is_custom_definition(): boolean {
    return false;
  }
  is_mobile(): boolean {
    return false;
  }

  events(filter?: NodeFilter): EnhancedArray<APIEventObject> {
    const events = this.json.children().map((json) => new_event(json) as APIEventObject);
    return filter_array(filter, events);
  }
  find_expressions(filter?: NodeFilter): EnhancedArray<Expression> {
    const events = raw_array_node(to_raw(this));
    const found = events.flatMap((event) => event_find_expressions(event, filter));
    return from_raw_array(this.json, new_expression, found);
  }
}
