import type { EvalContext } from './context';
import type { Message, MessageSpec } from './message';
import type { AuthorValue } from './values';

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
