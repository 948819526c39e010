import type { JSONNode } from '@/lang/contracts/values';
import type { Expression } from '@/lang/expressions/Expression';
import {
  AppNode,
  type EnhancedArray,
  enhance_array,
  filter_array,
  from_raw_array,
  type NodeFilter,
  new_event,
  new_expression,
  raw_array_node,
  to_raw,
} from '@/lang/nodes';
import { info } from '@/logger';
import { LUID } from '@/u/shared/ids';
import type { Action } from './Action';
import type { APIEventObject } from './WorkflowObject';
import { event_find_expressions } from './workflow_utils';

/** The root of the workflows that run on the app's server, as a view is of those on the phone. */
export class API extends AppNode {
  static override lang_constructor = 'API';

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
    // What is deleted while a colleague changes a part of it leaves a rest without an id.
    return filter_array(
      filter,
      events.filter((event) => event.exists()),
    );
  }
  find_events(filter?: NodeFilter): EnhancedArray<APIEventObject> {
    return this.events(filter);
  }
  find_actions(filter?: NodeFilter): EnhancedArray<Action> {
    return this.events().flatMap((event) => event.actions(filter)) as EnhancedArray<Action>;
  }
  get_workflows_for_element(): EnhancedArray<APIEventObject> {
    return enhance_array([]);
  }
  is_mobile_view(): boolean {
    info('Used deprecated is_mobile_view function on API');
    return false;
  }
  /** For the editor: where a new workflow is stored. */
  get_new_event_json(): JSONNode {
    return this.json.child(LUID());
  }
  find_expressions(filter?: NodeFilter): EnhancedArray<Expression> {
    const events = raw_array_node(to_raw(this));
    const found = events.flatMap((event) => event_find_expressions(event, filter));
    return from_raw_array(this.json, new_expression, found);
  }
}
