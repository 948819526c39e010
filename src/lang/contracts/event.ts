import type { ElementInstance } from '@/core/element_instance';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import type { EditorField, FieldRecord, FieldsMetadata } from './fields';
import type { AuthorValue } from './values';

/** One kind of workflow event. An absent flag counts as false. */
export interface EventDefinition {
  field_names?: Record<string, FieldRecord>;
  /** Begins to listen for the event; what it gives ends that. */
  register?(
    event: GenericEvent,
    element_instance: ElementInstance,
  ): (() => void) | null | undefined;
  /** The user does it to an element: every failure of such a workflow is reported. */
  isUserAction?: boolean;
  deferrable?: boolean;
  display?(event?: GenericEvent, generic?: boolean): string;
  _display?(event?: GenericEvent, generic?: boolean): string;
  /** Of an element event: how its kind of element is called. */
  element_name?: string;
  is_plugin?: boolean;
  service?: string;
  can_redirect?: boolean;
  server_side_redirect?(event: GenericEvent): boolean;
  /** Set by the loader: the name under which the definition was fetched last. */
  plugin_retrieved_name?: string;

  // For the editor.
  eventType?:
    | 'Event'
    | 'Element Event'
    | 'Custom Event'
    | 'API Event'
    | 'Recurring Event'
    | 'Database Trigger Event';
  condition_not_optional?: boolean;
  defaultWorkflowName?(event?: GenericEvent): string;
  folderName?(event?: GenericEvent): string;
  fields?(event: GenericEvent, ...more: AuthorValue[]): EditorField[];
  _fields?(event: GenericEvent, ...more: AuthorValue[]): EditorField[];
  fields_metadata?(event: GenericEvent): FieldsMetadata;
  _fields_metadata?(event: GenericEvent): FieldsMetadata;
  get_field_metadata?(event: GenericEvent): FieldsMetadata;
  check_for_errors?(event: GenericEvent, report: (message: string) => void): AuthorValue;
}
