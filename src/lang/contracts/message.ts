import type { AggregateOptions } from '@/db/query_utils';
import type { EvalContext } from './context';
import type { FieldRecord } from './fields';
import type { KtypeObject } from './ktype';
import type { AuthorValue, StoredJSON } from './values';

/** One operator or field of a data type. Its functions run with the `Message` as `this`. */
export interface MessageSpec {
  description: string | ((this: Message, node?: AuthorValue, options?: AuthorValue) => string);
  section?: string;
  ret_ktype: string | KtypeObject | ((this: Message, raw: StoredJSON) => string | KtypeObject);
  /** The type of the argument; none when the message takes no argument. */
  arg_ktype?: string | null;
  fn?: (
    this: Message,
    value: AuthorValue,
    arg: AuthorValue,
    properties: Record<string, AuthorValue>,
    raw: StoredJSON,
    context: EvalContext,
    /** Only the operators of lists are given them, by an operator that runs another. */
    list_options?: AggregateOptions,
  ) => AuthorValue;
  field_names?: Record<string, FieldRecord>;
  properties?: Record<string, AuthorValue>;
  spot_data?: string;
  /** Reads a stored field of the value; a text names the field when the message is called otherwise. */
  is_lookup?: boolean | string;
  public_for_plugins?: boolean;
  is_client_state?: boolean | ((fetcher: AuthorValue) => boolean);
  no_frozen_state?: boolean | ((options: { prev: AuthorValue }) => boolean);
  message_cache_id?: (options: { raw: StoredJSON; properties: AuthorValue }) => string;
  properties_for_pre_evaluation?: (options: { _properties: StoredJSON }) => StoredJSON;
  can_shortcircuit_args?: (value: AuthorValue) => boolean;

  // For the editor.
  fields?: AuthorValue;
  no_composer?: boolean;
  /** Applies an operator of the items to each of them. */
  compound_message?: boolean;
  filter_context?: (context: {
    owner_type?: string;
    in_event_condition?: boolean;
    /** What the expression belongs to. */
    owner_node?: AuthorValue;
  }) => boolean;
  /** The same for the redesigned property editor. */
  filter_context_new?: (context: { custom_param_name?: string }) => boolean;
  /** What the value is where nobody gives another. */
  caption?: () => string | undefined;
  hidden?: boolean | ((node: AuthorValue) => boolean);
  editor?: AuthorValue;
  description_for_sliding_palette?: AuthorValue;
  /** Deletes the field, state or attribute that the message reads. */
  delete_cb?(): void;
  privacy_condition_okay?: boolean;
  can_be_cached?: boolean;
  documentation_id?: string;

  // For the server.
  build_pg_constraint?: AuthorValue;
  build_pg_r_constraint?: AuthorValue;
  build_pg_relationship?: AuthorValue;
}

/** One operator or field of the data type that owns it. */
export interface Message {
  /** Absent for a name that the type lacks. */
  readonly spec: MessageSpec | undefined;
  name(): string;
  description(node?: AuthorValue, options?: AuthorValue): string;
  ret_ktype(raw?: StoredJSON): KtypeObject;
  ret_ktype_id(raw?: StoredJSON): string;
  ret_ktype_null(raw?: StoredJSON): AuthorValue;
  arg_ktype(): KtypeObject | null;
  is_lookup(): boolean | string;
  is_not_found(): boolean;
  public_for_plugins(): boolean;
  is_client_state(fetcher?: AuthorValue): boolean;
  no_frozen_state(options: { prev: AuthorValue }): boolean;
  message_cache_id(options: { raw: StoredJSON; properties: AuthorValue }): string | undefined;
  properties_for_pre_evaluation(options: { _properties: StoredJSON }): StoredJSON;
  field_names(): Record<string, FieldRecord>;
  spot_data(): string | null;
  can_shortcircuit_args(): ((value: AuthorValue) => boolean) | null;
  evaluate: Evaluate;
  evaluate_without_cast: Evaluate;
}

type Evaluate = (
  value: AuthorValue,
  arg?: AuthorValue,
  properties?: Record<string, AuthorValue>,
  raw?: StoredJSON,
  context?: EvalContext,
) => AuthorValue;
