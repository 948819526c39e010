import type { EvalContext } from './context';
import type { FieldRecord } from './fields';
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
  /** Members that only the editor or the server read. */
  [editor_or_server_member: string]: AuthorValue;
}

export interface ExportOptions {
  always_return_text?: boolean;
  booleans_yes_no?: boolean;
  /** "spreadsheet_compatible", "universal" or a date mask. */
  date_formatting?: string;
  custom_use_primary_field?: boolean;
  option_show_if_deleted?: boolean;
  get_primary_field?: (ktype_id: string) => string | undefined;
  /** The types already expanded on the way down: a primary field may lead back to its own type. */
  visited_field_types?: Set<string>;
}

/** The definition of one data type. An absent flag counts as false. */
export interface KtypePlugin {
  name?: string;
  get_message_names(): string[];
  get_message(name: string): MessageSpec | null | undefined;
  display(): string | null;
  /** Null where values of the type are not shown as text; so for the next two. */
  runmode_display?: ((value: AuthorValue, context?: EvalContext) => AuthorValue) | null;
  export_to_string?: ((value: AuthorValue, options?: ExportOptions) => AuthorValue) | null;
  debugging_display?: ((value: AuthorValue) => AuthorValue) | null;
  equals?(a: AuthorValue, b: AuthorValue): boolean;
  get_sample?(): AuthorValue;
  get_kestro_null?(): AuthorValue;
  cast?(value: AuthorValue): AuthorValue;
  from_human?(text: string): AuthorValue;
  get_JS_object?(value: AuthorValue): AuthorValue;
  JS_to_kestro?(value: AuthorValue): AuthorValue;
  convert_to_kestro_instance?(item: AuthorValue): AuthorValue;
  composer_input_type?: string;
  /** Other ids that this type answers to. */
  synonyms?: string[];
  is_simple?: boolean;
  can_sort?: boolean;
  storable?: boolean;
  /** A thing type: inputs can bind to its fields. */
  bindable?: boolean;
  is_list?: boolean;
  inner?(): KtypeObject;
  custom_type?(): AuthorValue;
  option_set?(): AuthorValue;
  is_option_set?: boolean;
  /** The row type of a grouped list. */
  is_aggregate?: boolean;
  extract?(item: AuthorValue): AuthorValue;
  notify?(value: AuthorValue, call: AuthorValue): void;
  notify_server_action?(result: AuthorValue, call: AuthorValue): void;
  uid_field?: AuthorValue;
  uses_stream?: AuthorValue;
}

/** Makes a data type when it is first needed. */
export type KtypeBuilder = (() => KtypePlugin) & { dont_list?: boolean };

/** A namespace of type ids: `get` takes what follows the prefix. */
export interface KtypeProvider {
  get(rest: string): KtypePlugin | null | undefined;
  list(): string[] | undefined;
  display(): string;
}

/** What `get` of `lang/ktypes` gives for an id. */
export interface KtypeObject {
  readonly _id: string;
  readonly plugin: KtypePlugin;
  /** True for an id that names no type. */
  is_missing(): boolean;
  id(): string;
  display(): string | null;
  display_for_issue(): string;
  runmode_display(value: AuthorValue, context?: EvalContext): AuthorValue;
  has_runmode_display(): boolean;
  export_to_string(value: AuthorValue, options?: ExportOptions): AuthorValue;
  has_export_to_string(): boolean;
  debugging_display(value: AuthorValue): AuthorValue;
  has_debugging_display(): boolean;
  cast(value: AuthorValue): AuthorValue;
  equals(a: AuthorValue, b: AuthorValue): boolean;
  get_sample(): AuthorValue;
  get_kestro_null(): AuthorValue;
  from_human(text: string): AuthorValue;
  get_JS_object(value: AuthorValue): AuthorValue;
  JS_to_kestro(value: AuthorValue): AuthorValue;
  can_JS_to_kestro(): boolean;
  /** Never absent: a name that the type lacks gives a message whose `is_not_found` is true. */
  get_message(name: string): Message;
  get_messages(only_columns?: boolean): Message[];
  custom_type(): AuthorValue;
  option_set(): AuthorValue;
  is_list(): boolean;
  is_range(): boolean;
  inner(): KtypeObject | null;
  inner_including_ranges(): KtypeObject | null;
  matches(pattern: string | KtypeObject | ((type: KtypeObject) => boolean)): boolean;
  storable(): boolean;
  can_sort(): boolean;
  is_aggregate(): boolean;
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
