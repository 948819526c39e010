import type { FieldNames } from '@/lang/contracts/fields';
import type { AuthorValue } from '@/lang/contracts/values';
import { HasID } from '@/lang/nodes';
import { new_workflow_item } from '@/lang/nodes/node_registry';
import { getCommonFieldNames } from './workflow_utils';

/** What the events and actions of the app's workflows share. */
export class WorkflowObject extends HasID {
  static make_new = new_workflow_item;

  override type(): string {
    return this.json.text('type') ?? '';
  }
  override field_names(): FieldNames {
    return getCommonFieldNames();
  }
  element_id(): string | null {
    return this.get_static_property('element_id');
  }
  is_api_event(): boolean {
    return false;
  }
}

export class GenericEvent extends WorkflowObject {
  condition(): AuthorValue {
    return this.property('condition');
  }
}

/** Starts a workflow of a view or of a reusable element. */
export class Event extends GenericEvent {}

/** Starts a workflow on the app's server. */
export class APIEventObject extends GenericEvent {
  override is_api_event(): boolean {
    return true;
  }
}
