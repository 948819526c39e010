/** Data whose shape the app's author decides: stored expressions, values of any data type. */
// biome-ignore lint/suspicious/noExplicitAny: author-defined data has no shape of its own.
export type AuthorValue = any;

/** A stored value of the app definition, keys compressed. */
export type StoredJSON = AuthorValue;

/** One place in the app's definition, whichever way it is held. */
export type { JSONBase as JSONNode } from './json/JSONBase';

/** When a field of a definition is evaluated: at once, by a function handed over, or not at all. */
type EvalType = 'VALUE' | 'THUNK' | 'SKIP';

export interface FieldRecord {
  default?: AuthorValue;
  prop_type?: EvalType;
  optional?: boolean;
  only_edit_mode?: boolean;
  no_states?: boolean;
  [member: string]: unknown;
}

/** "DETECT" evaluates whatever properties are stored. */
export type FieldNames = Record<string, FieldRecord> | 'DETECT';

/**
 * The definition of an element type. A member is a value or a function, of the element's node or of
 * its instance; an absent flag counts as false.
 */
export interface ElementDefinition {
  display?: string;
  plugin_name?: string;
  supported_platforms?: 'web' | 'mobile' | 'both';
  field_names?: Record<string, FieldRecord>;
  property_applications?: AuthorValue[];
  /** False for a property that styles never give; true for one that they may. */
  styleable_properties?: Record<string, boolean>;
  [member: string]: AuthorValue;
}

/** A value with the id of its data type; "reduced" marks a symbolic result. */
export type EvaluationResult = [value: AuthorValue, ktype_id?: string];

export interface FrozenState {
  has_key(key: string): boolean;
  get(key: string): AuthorValue;
  set(key: string, value: AuthorValue): void;
  trust(key: string): void;
  is_trusted(key: string): boolean;
}

/** Each context-bound value has a twin, suffix `_ktype`, that gives the id of its data type. */
export interface DataSources {
  current_user?: DataSource;
  page_data?: DataSource;
  page_data_ktype?: DataSource<string>;
  current_page_item?: DataSource;
  current_page_item_ktype?: DataSource<string | null | undefined>;
  injected_value?: DataSource;
  injected_value_ktype?: DataSource<string>;
  get_wf_param?: DataSource;
  [name: string]: DataSource | undefined;
}

/** Gets the evaluated properties of the expression that asks, by field name. */
export type DataSource<T = AuthorValue> = (
  properties?: Record<string, AuthorValue>,
  context?: EvalContext,
) => T;

/** What every evaluation is passed. A workflow run and other callers add members of their own. */
export interface EvalContext {
  element?: AuthorValue;
  datasources?: DataSources;
  random_seed?: string | number;
  random_generator?: AuthorValue;
  frozen_state?: FrozenState;
  reduce_mode?: boolean;
  /** While reducing: the results of the properties evaluated so far, by stored expression. */
  reduced_parts?: Map<StoredJSON, EvaluationResult>;
  object_id?: string;
  duplicated_from_context?: string;
  duplicated_at?: string;
  is_in_partial?: boolean;
  on_property_evaluation?: (name: string, value: AuthorValue) => void;
  advanced_search?: boolean;
  is_api?: boolean;
  in_pageservice?: boolean;
  _current_date_time?: Date;
  [member: string]: AuthorValue;
}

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
