import type { ApiCallDefinition, ApiDefinition } from './api_definition';
import type { AuthorValue } from './values';

/*
 * An installed plugin, as the app's data carries it by the plugin's id: as a record, or as the JSON
 * text of one. Whatever is absent the plugin doesn't have.
 */

export interface PluginDefinition {
  /** The name that people read; else that of the API. */
  human?: string;
  plugin_api?: PluginApi;
  /** By ids, which follow the plugin's id and "-" in the names of types. */
  plugin_elements?: Record<string, PluginElementRecord>;
  plugin_actions?: Record<string, PluginActionRecord>;
  dependencies?: {
    plugin_api_version?: string | number;
    /** Code for web pages is given jQuery. */
    use_document_wrapper?: boolean;
    mobile_dep?: AuthorValue;
  };
  /** For the head of each web page. */
  html_header?: { snippet?: string; params?: Record<string, { key?: string }> };
  shared_keys?: Record<string, KeyDescriptor>;
  meta_data?: { sa_node_version?: AuthorValue };
}

/** One key of a plugin's settings. Code finds its value under the caption. */
export interface KeyDescriptor {
  caption?: string;
  type?: 'client_safe' | 'secure';
  editor?: string;
  client_redact?: boolean;
}

export interface PluginApi extends Omit<ApiDefinition, 'calls'> {
  calls?: Record<string, PluginCall>;
}
/** Its types may be stored as JSON texts. */
export type PluginCall = Omit<ApiCallDefinition, 'types'> & {
  types?: ApiCallDefinition['types'] | string;
  data_container?: AuthorValue;
};

/**
 * A function's text: "function(properties, context) { … }", without a blank before the brackets. What
 * stands before it is dropped.
 */
export interface PluginCode {
  fn?: string;
  /** While the plugin is tested, a debugger stops where the code begins. */
  add_debugger?: boolean;
}

/** A property of an element or action. Without a caption or an editor, only code knows of it. */
export interface PluginField {
  /** Under this name code is given the value. */
  name: string;
  caption?: string;
  editor?: string;
  /** The data type, or what tells it: `get_ktype` of `plugins/fields`. */
  value?: string;
  is_list?: boolean;
  optional?: boolean;
  in_style?: boolean;
  default_val?: AuthorValue;
}

export interface PluginState {
  /** Under this name code publishes the state. */
  name: string;
  caption?: string;
  value?: string;
  is_list?: boolean;
  /** Gives the value until code publishes one. */
  initialization_code?: PluginCode;
}

export interface PluginElementRecord {
  display?: string;
  category?: string;
  icon?: string;
  /** "mobile" for phones. All others stand on web pages. */
  platform_type?: string;
  default_dim?: Record<string, AuthorValue>;
  can_fit_width?: boolean;
  can_fit_height?: boolean;
  fields?: Record<string, PluginField>;
  states?: Record<string, PluginState>;
  events?: Record<string, { name: string; caption?: string }>;
  actions?: Record<string, PluginElementAction>;
  code?: {
    initialize?: PluginCode;
    update?: PluginCode;
    reset?: PluginCode;
    /** The body of a component, which is given React Native as `ReactNative`. */
    rn_component?: PluginCode;
  };
  has_reset_fn?: boolean;
  /** Names of property applications, and "resizable". */
  property_applications?: Record<string, boolean>;
  add_hover_pressed?: boolean;
  /** Without it the element begins hidden, and its code shows it. */
  add_is_visible?: boolean;
  headers?: { snippet?: string };
  support_autobinding?: boolean;
  autobinding_value?: string;
  autobinding_is_list?: boolean;
  add_large_file_upload_properties?: boolean;
}

export interface PluginElementAction {
  caption?: string;
  code?: PluginCode;
  fields?: Record<string, PluginField>;
}

export interface PluginActionRecord {
  display?: string;
  category?: string;
  type?: 'client_side' | 'client_side_web' | 'client_side_mobile' | 'server_side';
  fields?: Record<string, PluginField>;
  code?: {
    client?: PluginCode;
    server?: PluginCode;
    /** The manifest of packages that the server's code needs. */
    package?: PluginCode;
    package_used?: boolean;
    package_status?: string;
    package_hash?: string;
  };
  /** What a server action gives. The first wins. */
  return_ktype?: Record<string, ReturnedField>;
  return_value?: Record<string, ReturnedField>;
}

export interface ReturnedField {
  name: string;
  caption?: string;
  value?: string;
  is_list?: boolean;
  rank?: number;
}
