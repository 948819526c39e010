import type { Root } from '@/lang/elements/Root';
import type { Expression } from '@/lang/expressions/Expression';
import type { Action } from '@/lang/workflow/Action';
import type { EvalContext } from './context';
import type { EditorField, FieldNames, FieldsMetadata } from './fields';
import type { KtypeObject } from './ktype';
import type { AuthorValue } from './values';
import type { WorkflowRunContext } from './workflow_run';

type Properties = Record<string, AuthorValue>;

/** Called exactly once. The error "aborted" ends the run without a word. */
export type ActionCallback = (error?: unknown, result?: AuthorValue) => void;

/** One kind of workflow step. All actions of the kind share it; an absent flag counts as false. */
export interface ActionDefinition {
  field_names: FieldNames;
  /** The phone's part of the work. Without it the step is done at once. */
  run?(
    action: Action,
    properties: Properties,
    context: WorkflowRunContext,
    callback: ActionCallback,
  ): void;
  /** Goes on after the app was left and came back. */
  resume?(action: Action, context: WorkflowRunContext, callback: ActionCallback): void;
  preprocess_properties?(properties: Properties, action: Action, context: EvalContext): Properties;
  /** Keys of the run's frozen state that the action changes, with their new values where known. */
  data_to_refresh?:
    | ((
        action: Action,
        properties: Properties,
        element_instance: AuthorValue,
      ) => Record<string, AuthorValue> | null | undefined)
    | null;
  /** The data type of the result. */
  return_ktype?: ((action: Action) => string | KtypeObject | null | undefined) | null;

  /** What the app's server runs for the action. */
  server_method?: string;
  server_method_resume?: string;
  /** Whether the server's run ends here; when absent, it does for an action that can be resumed. */
  terminate_server_workflow?: boolean;
  /** When absent, an action with a `server_method` needs the server. */
  requires_server?(): boolean;
  requires_cookies?: boolean;
  /** Somebody signs in by it. */
  requires_account?: boolean;
  /** The server's result stands in where the phone has none. */
  fall_back_to_server?: boolean;
  /** `run` is called also when the action's condition is not met. */
  handle_condition_internally?: boolean;
  check_use_visible?: boolean;
  do_not_send_result_to_client?: boolean;
  do_not_log_result?: boolean;
  is_mergeable?: boolean;
  can_redirect?(action: Action): boolean;
  server_side_redirect?(action: Action, value?: AuthorValue): AuthorValue;

  get_injected_ktype?(action: Action, expression: Expression): string | KtypeObject;
  get_injected_display?(action: Action, expression: Expression): string;
  use_injected_datasource?(action: Action, expression: Expression): [boolean, boolean];
  display?(action: Action, options?: AuthorValue): string;

  // Of actions that plugins and outside services bring.
  type?:
    | 'client_side'
    | 'client_side_web'
    | 'client_side_mobile'
    | 'client_side_both'
    | 'server_side';
  is_plugin?: boolean;
  service?: string;
  category?: string;
  /** The call to an outside service that the action makes. */
  call?: AuthorValue;
  code?: string;
  package?: string;
  package_used?: boolean;
  package_hash?: string;
  node_version?: AuthorValue;
  plugin_api_version?: AuthorValue;
  _plugin_action_raw?: AuthorValue;
  _transform_properties?(properties: Properties, action: Action): Properties;
  /** Set by the loader: the name under which the definition was fetched last. */
  plugin_retrieved_name?: string;

  // For the editor.
  /** Whether workflows of the page or view may have the action. */
  condition?(root: Root): boolean;
  check_for_errors?(action: Action, report: (message: string) => void): AuthorValue;
  not_api?: boolean;
  api_only?: boolean;
  fields?(action: Action, ...more: AuthorValue[]): EditorField[];
  _fields?(action: Action, ...more: AuthorValue[]): EditorField[];
  get_field_metadata?(action: Action): FieldsMetadata;
}
