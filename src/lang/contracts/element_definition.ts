import type { ElementInstance } from '@/core/element_instance';
import type { PropertyApplication } from '@/core/property_applications/PropertyApplication';
import type { CustomState } from '@/lang/elements/CustomState';
import type { ElementProperties } from '@/lang/elements/ElementProperties';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Root } from '@/lang/elements/Root';
import type { ServerElementInstance } from '@/lang/elements/ServerElementInstance';
import type { State } from '@/lang/elements/State';
import type { Transition } from '@/lang/elements/Transition';
import type { Expression } from '@/lang/expressions/Expression';
import type { EnhancedArray } from '@/lang/nodes';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import type { Container } from '@/web/containers';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import type { EditorField, FieldRecord, FieldsMetadata } from './fields';
import type { KtypeObject } from './ktype';
import type { MessageSpec } from './message';
import type { AuthorValue } from './values';

/** A value, or a function that gives it for an element. */
type Answer<T> = T | ((element: GenericElement) => T);
type Flag = Answer<boolean>;

type Hook<Result = void> = (instance: ElementInstance) => Result;
/**
 * Gets the fields of the workflow action that shows or hides, how it animates, and on a web page
 * whether the element was never shown or hidden before.
 */
type ShowHook = (
  instance: ElementInstance,
  action_fields?: AuthorValue,
  animation?: AuthorValue,
  animate?: boolean,
  is_first?: boolean,
) => void;
type PageHook<Result = void> = (instance: WebElementInstance) => Result;
/** Is given the element's own look-up and gives the one to use. */
type Transformer<LookUp> = (element: ElementProperties, look_up: LookUp) => LookUp;

export type Platforms = 'web' | 'mobile' | 'both';

/**
 * One kind of element. All elements of the kind share it; an absent flag counts as false.
 * `make_element` completes it.
 */
export interface ElementDefinition
  extends TypeFields,
    TypeFlags,
    ElementAnswers,
    LayoutAnswers,
    InstanceHooks,
    WebPageMembers,
    ChoiceMembers,
    ReusableElementMembers,
    PluginElementMembers,
    EditorMembers {
  /** Set by the builder: the name of the type. */
  plugin_name?: string;
  display?: string;
  supported_platforms?: Platforms;
}

/** What a web page adds to a kind of element. All its hooks get the instances that web pages have. */
export type WebHalf = Omit<ElementDefinition, keyof InstanceHooks> & {
  [Name in keyof InstanceHooks]: OnPage<InstanceHooks[Name]>;
};
type OnPage<Member> = Member extends (
  instance: ElementInstance,
  ...more: infer More
) => infer Result
  ? (instance: WebElementInstance, ...more: More) => Result
  : Member;

interface TypeFields {
  field_names?: Record<string, FieldRecord>;
  /** Set by the builder: the default of a field, null where it has none. */
  default_value?(name: string): AuthorValue;
  /** Set by the builder: those defaults that somebody has asked for. */
  known_defaults?: Record<string, AuthorValue>;
  /** Win over the fields' own defaults. */
  defaults?: Record<string, AuthorValue>;
  property_applications?: PropertyApplication[];
  /** False for a property that styles never give; true for one that they may. */
  styleable_properties?: Record<string, boolean>;
  /** The types of the element's events. */
  events?: string[];
  transition_properties?: AuthorValue;
  extra_layout_props?: string[];
}

interface TypeFlags {
  is_input?: boolean;
  contains_group_data?: boolean;
  starts_hidden?: boolean;
  always_visible?: boolean;
  dont_add_hover_pressed?: boolean;
  /** A part of another element rather than one that an author places. */
  is_pseudo?: boolean;
  is_list?: boolean;
  is_checkbox?: boolean;
  no_is_focused?: boolean;
  is_file_uploader?: boolean;
  /** The phone draws the element also while it is invisible. */
  render_when_invisible?: boolean;
  is_global?: boolean;
  modal?: boolean;
  can_animate?: boolean;
  /** Opens a namespace of ids for what is inside. */
  new_namespace?: boolean;
}

interface ElementAnswers {
  /** Whether the element may stand under the root. */
  condition?(root?: Root | null): boolean;
  is_visible_on_page_load?: Flag;
  /** The names of the states that every element of the type has. */
  get_states?(element?: GenericElement): string[];
  get_messages?(element?: GenericElement): string[];
  /** Accepted by the element, but not offered to workflow actions. */
  get_private_messages?(element?: GenericElement): string[];
  /** The data type of a state. */
  get_state_value?(element: GenericElement, state: string): string | KtypeObject | null | undefined;
  add_specific_messages?(messages: Record<string, MessageSpec>, element: GenericElement): void;
  /** Group data that stands in place of the property `data_source`. */
  default_group_data?(): AuthorValue;

  can_have_children?: Flag;
  draws_own_children?: Flag;
  is_repeating?: Flag;
  get_navigation_elements?: Answer<GenericElement[]>;
  get_related_workflows?(
    element: GenericElement,
  ): ((event_type: string) => AuthorValue) | null | undefined;
  get_visible_workflows?(element: GenericElement): AuthorValue;
  transition?(name: string, element: GenericElement): Transition | undefined;

  /**
   * Of an element that brings a value for the expressions in its own properties: whether this one
   * may read it.
   */
  use_injected_datasource?(element: GenericElement, expression: Expression): boolean;
  get_injected_ktype?(element: GenericElement, expression?: Expression): string | KtypeObject;
  get_injected_display?(element: GenericElement, expression?: Expression): string;
  use_element_search_data?: AuthorValue;
  name_for_datasource?: AuthorValue;
  can_reference?: AuthorValue;
}

interface LayoutAnswers {
  get_min_width?: Answer<number>;
  can_fit_width?: Flag;
  can_fit_height?: Flag;
  can_fix_aspect_ratio?: Flag;
  can_be_variable_width?: Flag;
  starts_variable_width?: Flag;
  force_fixed?: Flag;
  must_be_fixed_size?: Flag;
  not_resizable?: Flag;
  not_max_adjustable?: Flag;
  not_max_adjustable_legacy?: Flag;
  only_fixed_or_fit_width?: Flag;
  only_fixed_or_fit_height?: Flag;
  only_fixed_or_fill_width?: Flag;
  only_fixed_or_fill_height?: Flag;
  keep_proportion_resize?: Flag;
  no_width?: Flag;
  no_height?: Flag;
  no_border?: Flag;
  no_margins?: Flag;
  no_fixed_sizing?: Flag;
  no_size_when_hidden?: Flag;
  ignores_child_sizes?: Flag;
  /** Pixels. */
  collapse_margin?: Answer<number>;
  uses_inset_instead_of_margin?: Flag;
  uses_css_responsive?: Flag;
  get_responsive_data?: AuthorValue;
  /** The layout that the type prescribes for its children. */
  standard_container_layout?: Answer<string | null | undefined>;
  is_restricted_container?: Flag;
  /** Whether the parent's container places the element. */
  added_to_container?: Flag;
  goes_on_document?: Flag;
  goes_on_document_for_drawing?: Flag;
  manual_position?: Flag;
  manual_wrapper?: Flag;
  should_add_extra_wrapper?: Flag;
  should_add_extra_wrapper_native?: Flag;
  can_defer_drawing?: Flag;
  /** What authors write into it is markup of the page. */
  shows_markup?: true;
}

interface InstanceHooks {
  register?: Hook;
  /** False for an element whose instances need nothing of that. */
  needs_register?: Flag;
  /** Answers a message for all elements of the type, so that none needs a handler of its own. */
  answers?: Record<string, (instance: ElementInstance, ...args: AuthorValue[]) => void>;
  /** The states that begin as a function of the instance. */
  first_states?: Record<string, (instance: ElementInstance) => AuthorValue>;
  register_children?: Hook;
  /** The key to wait for before the element's workflows begin to listen. */
  can_register_workflows?: Hook<AuthorValue>;
  do_show?: ShowHook;
  do_hide?: ShowHook;
  workflow_show?: ShowHook;
  workflow_hide?: ShowHook;
  is_secure?: Hook<boolean>;
  /** Of an input: its value until somebody changes it. */
  get_starting_content?: Hook<AuthorValue>;
  /** Of an input: true for a valid value. Inputs without it are never invalid. */
  content_validated?(value: AuthorValue, instance: ElementInstance): boolean;
}

/** Members that only web pages call, with the instances that these have. */
interface WebPageMembers {
  initialize?: PageHook;
  /** Whether it stands in the document's body, apart from what holds it. */
  attach_to_body?: boolean | PageHook<boolean | null | undefined>;
  /** In the editor, an invisible layer keeps the pointer from the drawn element. */
  add_an_invisible_div_on_the_top?: boolean;
  change_cursor_style_if_clickable?: boolean;
  specific_click_handler?: boolean;
  /** A click on the input may come before its value. */
  need_to_wait_before_checking_validity?: boolean;
  additional_uses_properties?: string[];
  position_canvas?: (node: JQuery, instance: WebElementInstance) => void;
  get_html?: PageHook<string>;
  /** The node that holds those of its children. */
  get_children_canvas?: PageHook<JQuery | undefined>;
  /** A `ComponentBuilder`. */
  solid_component?: AuthorValue;
  legacy_container_mount?: PageHook;
  /** Whether the element needs no more than its size until it is shown. */
  attempt_size_only_draw?: PageHook<boolean>;
  get_container_width?: (element: GenericElement) => number;
  initialize_container_width?: (instance: WebElementInstance, container: Container) => void;
  is_responsive_mode?: PageHook<boolean>;
  calculate_run_mode_width?: AuthorValue;
  notify_width?: (instance: WebElementInstance, width: number) => void;
  draw_children?: PageHook;
  show_borders?: PageHook;
  hide_borders?: PageHook;
  wrapped_canvas_append?: (instance: WebElementInstance, place: JQuery) => void;
  update_show?: AuthorValue;
  create_child_skeletons?: PageHook;
  create_server_children?: (instance: ServerElementInstance) => void;
  css_files?: AuthorValue;
  required_css_files?(element: GenericElement): string[];
  required_js_files?(element: GenericElement): string[];
  jquery_plugins?: AuthorValue;
  only_send_to_client_in_runmode?: boolean;
}

/** Of inputs that offer choices. */
export interface ChoiceMembers {
  /** The data type of the choices. */
  _get_raw_ktype?(element: GenericElement): string;
  /** A list that can tell whether it holds a value. */
  _get_raw_choice_list?: Hook<AuthorValue>;
  _choice_list_contains?(instance: ElementInstance, choice: AuthorValue): boolean;
  /** Gives what is shown for a choice. */
  _get_display_option?: Hook<(choice: AuthorValue) => AuthorValue>;
  _get_static_choices?: Hook<string[]>;
}

/** The definition of a reusable element answers for the element that shows it. */
interface ReusableElementMembers {
  /** The name of the built-in type that it is made of: "Element:Group". */
  base_name?: string;
  is_popup?: boolean;
  custom_states?: State[];
  element_custom_states?(): EnhancedArray<CustomState>;
  element_custom_state?(name: string): CustomState | null;
  get_definition_workflows?(): EnhancedArray<GenericEvent>;
  custom_definition?(): GenericElement | null | undefined;
  property_transformer?: Transformer<(name: string) => Expression>;
  get_static_property_transformer?: Transformer<(name: string, flag?: boolean) => AuthorValue>;
  default_transformer?: Transformer<(name: string) => AuthorValue>;
  get_style_if_exists_transformer?: Transformer<() => AuthorValue>;
  states_transformer?: Transformer<() => AuthorValue[]>;
}

interface PluginElementMembers {
  is_plugin?: boolean;
  /** The plugin that brings the type. */
  service?: string;
  /** The phone draws the element with the plugin's own component. */
  is_mobile_plugin?: boolean;
  is_non_hardcoded_plugin?: boolean;
  get_context_object?: AuthorValue;
  get_properties_object?: AuthorValue;
  get_instance_object?: AuthorValue;
  /** Tells the app's owner what failed in the plugin's code while it drew the element. */
  report_code_failure?(instance: ElementInstance, failure: unknown): void;
  element_html_header?(): string | null | undefined;
  /** The types of the workflow actions that only the element has. */
  actions?: string[];
  _plugin_element_raw?: AuthorValue;
  /** Set by the loader: the name under which the definition was fetched last. */
  plugin_retrieved_name?: string;
}

interface EditorMembers {
  category?: 'visual elements' | 'containers' | 'input forms' | 'input';
  glyph_id?: string;
  icon?: string;
  list_order?: number;
  keyboard_shortcut?: string;
  mandatory_sections?: AuthorValue;
  generate_name?: AuthorValue;
  get_type_display?: AuthorValue;
  hidden_on_editor_load?: boolean;
  hide_from_elements_tree?: Flag;
  elements_tree_subsection_sort_fn?: AuthorValue;
  not_draggable?: Flag;
  is_draggable_within_parent?: Flag;
  cant_delete?: Flag;
  no_thumbnail?: boolean;
  get_orphaned_thumbnail_width?: AuthorValue;
  get_orphaned_thumbnail_height?: AuthorValue;
  should_not_be_brought_to_front_when_selected?: Flag;
  show_overflow_on_drag?: boolean;
  /** True ends the checks of the element. */
  check_for_errors?(
    element: GenericElement,
    report: (message: string, node?: AuthorValue) => void,
    flag?: boolean,
  ): unknown;
  autofix_issues?(element: GenericElement): void;
  /** Whether the canvas draws it by the type's own hooks, although the type has a component. */
  use_legacy_in_editor?: Flag;
  use_legacy_in_thumbnail?: boolean;
  edit_fallback_component?: AuthorValue;

  /** What a newly made element stores. A function is given the element that will hold it. */
  properties_for_new?: Record<string, AuthorValue>;
  properties_for_mobile?: Record<string, AuthorValue>;
  properties_for_name?: AuthorValue;
  updated_default_sizing?: AuthorValue;
  updated_default_layout?: AuthorValue;
  default_states?: AuthorValue;
  generate_element_states?: AuthorValue;
  compute_initial_properties?: AuthorValue;
  generate_default_children?: AuthorValue;
  /** Of an element or of a style. */
  fields?(element: AuthorValue, flag?: boolean): EditorField[];
  _fields?(element: AuthorValue, flag?: boolean): EditorField[];
  _fields_metadata?(element: AuthorValue): FieldsMetadata;
  get_field_metadata?(element: AuthorValue): FieldsMetadata;
  padding_display?: AuthorValue;
}
