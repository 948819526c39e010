import type { DataSource as DataSourceNode } from '@/lang/expressions/DataSource';
import type { EvalContext } from './context';
import type { FieldNames } from './fields';
import type { KtypeObject } from './ktype';
import type { AuthorValue, StoredJSON } from './values';

/** Gives one property of an expression by its name. */
export type GetProperty = (name: string) => AuthorValue;

type Properties = Record<string, AuthorValue>;

/** One data source: where an expression gets its first value. It keeps nothing between calls. */
export interface DatasourcePlugin {
  /** The stored properties that are evaluated before the source runs; none where it never does. */
  field_names?: FieldNames;
  evaluate(
    properties: Properties,
    context: EvalContext,
    ktype: KtypeObject,
    raw: StoredJSON,
  ): AuthorValue;
  /** The id of the value's data type while the app runs. */
  get_runmode_ktype(
    raw: StoredJSON,
    context: EvalContext,
    properties: Properties,
  ): string | null | undefined;
  /** The value's data type as far as the definition alone tells it. */
  get_ktype(get_property: GetProperty, node: DataSourceNode): string | KtypeObject;
  /** The key under which a workflow run keeps the value; none for a value that is never kept. */
  get_unique_string(
    properties: Properties,
    element_instance: AuthorValue,
  ): string | null | undefined;
  /** Whether only the client knows the value, so that a run keeps what it has recorded first. */
  is_client_state?(get_property: GetProperty): boolean;
  /** The name of the context's function that supplies the value. */
  context_key?: string;
  /** Set by the loader: the name under which the definition was fetched last. */
  plugin_retrieved_name?: string;

  // For the editor.
  display?(get_property: GetProperty, node: DataSourceNode): string;
  fields?(get_property: GetProperty, node: DataSourceNode): AuthorValue[];
  check_for_errors?(get_property: GetProperty, node: DataSourceNode): string | null | undefined;
  get_spot?(): string;
  thumbnail_id?(get_property: GetProperty, node: DataSourceNode): AuthorValue;
  light_evaluation?: boolean;
  allowed_when_restricted?: boolean;
  allowed_on_element?: boolean;
  allowed_on_client_wf?: boolean;
  allowed_on_server_wf?: boolean;
  allowed_on_privacy_role?: boolean;
  allowed_in_style_conditionals?(): boolean;
  /** Whether the source, with these properties, is offered in an expression of the owner. */
  additional_context_filter?(
    candidate: { properties?: Properties },
    context: { owner_type: string; owner_node?: AuthorValue },
  ): boolean;
  /** The node of the definition that an expression must see to use the source. */
  get_required_visible_id?(expression: DataSourceNode): string;
}
