/*
 * Turns a plugin's record of an element type into the definition that the runtime and the editor
 * ask, and prepares each placed element for its code. The definition's callbacks close over the
 * plugin and the record. In run mode register compiles the pieces onto the instance and gives
 * states their first values. The builders make the objects that the code is called with: for
 * phones they are members of the definition, while on the web initialize passes them on. A checker
 * kept on the instance stops properties and states that rest on each other.
 */
import { ANY_THING } from '@/core/core_ktypes/types/any_thing';
import type { ElementInstance } from '@/core/element_instance';
import {
  applications,
  Dimensions,
  Font,
  PositionOnly,
  ResponsiveElement,
} from '@/core/property_applications';
import type { PropertyApplication } from '@/core/property_applications/PropertyApplication';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { MessageSpec } from '@/lang/contracts/message';
import type { PluginElementRecord } from '@/lang/contracts/plugin_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { log, owner_warn } from '@/logger';
import type { ThirdPartyPluginWrapper } from '@/services/shared/ThirdPartyPluginWrapper';
import { own } from '@/u/shared/k_object';
import type { CompiledCode } from './code';
import { type ContextOptions, make_context_object } from './context_object';
import type { RecursionChecker } from './element_properties';
import { plugin_element_metadata, plugin_element_rows } from './field_rows';
import { get_field_names, get_ktype, is_any_list } from './fields';
import { convert_from_js_to_kestro } from './from_code';
import { make_instance_object } from './instance_object';
import { make_properties_object, type PropertiesOptions } from './properties_object';
import type { Seen } from './seen_row';
import { initialize_web_element } from './web_element';

/** An element of a plugin, with the code of its type. */
export interface PluginElementInstance extends ElementInstance {
  /**
   * Holds the names under evaluation for this one instance. evaluate_for_code adds a name before
   * reading and deletes it afterwards, even when the read throws, so it is empty between reads.
   */
  is_getting_property?: RecursionChecker;
  /** On web pages. */
  initialize_fn?: CompiledCode;
  /** On phones: is given React Native, and gives the component. */
  rn_component?: CompiledCode;
  reset_fn?: CompiledCode;
}

export type ElementBuilders = ReturnType<typeof make_builders>;

/** What an element type hands to its code. */
const make_builders = (plugin: ThirdPartyPluginWrapper, record: PluginElementRecord) => ({
  get_context_object: (options: ContextOptions) => make_context_object(plugin, options),
  get_properties_object: (instance: ElementInstance, options?: PropertiesOptions) =>
    make_properties_object(plugin, record, instance, options),
  get_instance_object: (instance: ElementInstance, get_seen?: () => Seen) =>
    make_instance_object(plugin, record, instance, get_seen),
  report_code_failure: (instance: ElementInstance, failure: unknown) =>
    log(plugin.code.failure({ element: instance }, failure)),
});

/** The element type that a plugin's record describes. */
export function make_element_definition(
  plugin: ThirdPartyPluginWrapper,
  record: PluginElementRecord,
): ElementDefinition {
  const { pv, name } = plugin;
  const is_mobile = record.platform_type === 'mobile';
  // The flag alone isn't enough: without a reset piece there is nothing to compile, so reset_input
  // is offered only when both are there.
  const is_resettable = !!record.has_reset_fn && !!record.code?.reset;
  const flags = record.property_applications ?? {};
  const field_names = get_field_names(record);
  const in_style = Object.entries(field_names).filter(([, field]) => field.in_style);
  const builders = make_builders(plugin, record);
  // Line breaks are deleted without a space in their place, so 'a\r\nb ' becomes 'ab'. A snippet
  // of nothing but white space ends up empty, and the definition then has no element_html_header.
  const header = record.headers?.snippet?.trim().replace(/\r\n|\n|\r/g, '');
  // Plugin p and id turn give p-turn, the form in which an action is also looked up.
  const type_names = (members: object | undefined) =>
    Object.keys(members ?? {}).map((id) => `${name}-${id}`);

  return {
    is_non_hardcoded_plugin: true,
    is_mobile_plugin: is_mobile,
    supported_platforms: is_mobile ? 'mobile' : 'web',
    ...(is_mobile && builders),
    display: `${record.display ?? ''}${plugin.is_testing() ? ' (testing)' : ''}`,
    category: record.category as ElementDefinition['category'],
    icon: record.icon,
    // A missing root counts as not mobile, so the condition then holds for web types and fails for
    // mobile ones.
    condition: (root) => !!root?.is_mobile() === is_mobile,
    get_html: () => '<div></div>',
    add_an_invisible_div_on_the_top: true,
    is_input: false,
    contains_group_data: false,
    change_cursor_style_if_clickable: false,
    mandatory_sections: () => ['PluginElement'],
    defaults: record.default_dim,
    uses_css_responsive: pv.responsive_version > 0,
    can_fit_width: !!record.can_fit_width,
    can_fit_height: !!record.can_fit_height,
    field_names,
    // Made on each call, because a field's type may come from a property of the node, and that may
    // change.
    _fields: (node) => plugin_element_rows(node, record),
    _fields_metadata: (node) => plugin_element_metadata(node, record),
    styleable_properties: Object.fromEntries(in_style.map(([id]) => [id, true])),
    property_applications: applications_of(plugin, record),
    ...(!flags.resizable && { not_resizable: () => true }),
    ...(flags.MinWidth && { get_min_width: () => 0 }),
    dont_add_hover_pressed: !record.add_hover_pressed,
    starts_hidden: !record.add_is_visible,
    ...(header && { element_html_header: () => header }),
    get_states: () => Object.keys(record.states ?? {}),
    add_specific_messages: (messages, element) => add_states(record, messages, element),
    // An id wins over a caption: if one state has as its id what another has as its caption, the
    // first is taken. An untyped state found by its id still gives undefined.
    get_state_value(element, caption) {
      const states = record.states ?? {};
      // The editor asks by the caption, expressions by the id.
      const state =
        own<(typeof states)[string]>(states, caption) ??
        Object.values(states).find((one) => one.value && one.caption === caption);
      return state?.value ? result_type(element, state) : undefined;
    },
    get_messages: () => (is_resettable ? ['reset_input'] : []),
    can_defer_drawing: () => true,
    register: (instance) => register(plugin, record, instance, is_resettable),
    initialize: (instance) => initialize_web_element(plugin, record, builders, instance),
    events: type_names(record.events),
    actions: type_names(record.actions),
    _plugin_element_raw: record,
  };
}

const features: Readonly<Record<string, new () => PropertyApplication>> = applications;

/** Each of a style feature's fields joins those of the element. */
function applications_of(
  { pv, human }: ThirdPartyPluginWrapper,
  { property_applications: flags = {}, display }: PluginElementRecord,
): PropertyApplication[] {
  // These two are set apart: resizable picks between Dimensions and PositionOnly, and Font has its
  // place after that pick.
  const named = Object.keys(flags).filter(
    (name) => flags[name] && name !== 'resizable' && name !== 'Font',
  );
  // Own names only, so that a flag called toString counts as unknown and not as something
  // inherited. Unknown names are reported and then dropped below, and the element gets the rest.
  const unknown = named.filter((name) => !Object.hasOwn(features, name));
  if (unknown.length) {
    owner_warn('unknown style feature of a plugin element', {
      display: `The plugin ${human} gives its element ${display} what this app doesn't know: ${unknown.join(', ')}`,
    });
  }
  // With Background and Font set, Border false and a responsive version above 0, this gives
  // Background, PositionOnly, Font, ResponsiveElement.
  const classes = [
    ...named.flatMap((name) => own(features, name) ?? []),
    flags.resizable ? Dimensions : PositionOnly,
    ...(flags.Font ? [Font] : []),
    ...(pv.responsive_version > 0 ? [ResponsiveElement] : []),
  ];
  return classes.map((Application) => new Application());
}

type Typed = { value?: string; is_list?: boolean };

/**
 * get_ktype may answer with a function or with a marker such as 'list*'. Neither is the id of a
 * type, so ANY_THING takes their place, while a declared list of numbers keeps its list type.
 */
function result_type(element: GenericElement, { value, is_list }: Typed): string {
  const type = get_ktype(element, value, is_list);
  return typeof type === 'string' && !is_any_list(type) ? type : ANY_THING;
}

/** What code publishes, expressions read. */
function add_states(
  { states = {} }: PluginElementRecord,
  messages: Record<string, MessageSpec>,
  element: GenericElement,
): void {
  for (const [id, state] of Object.entries(states)) {
    if (!state.value) continue;
    messages[`get_${id}`] = {
      description: `'s ${state.caption}`,
      section: 'States',
      is_client_state: true,
      ret_ktype: result_type(element, state),
      fn: (instance?: ElementInstance) => instance?.state(id),
    };
  }
}

function register(
  plugin: ThirdPartyPluginWrapper,
  record: PluginElementRecord,
  instance: PluginElementInstance,
  is_resettable: boolean,
): void {
  instance.is_getting_property = {};
  if (!instance.run_mode()) return;
  const { code } = plugin;
  const { display, code: pieces = {}, states = {} } = record;
  if (instance.element.E.is_mobile_plugin) {
    const piece = `component (${display})`;
    instance.rn_component = code.create_run_mode_code(pieces.rn_component, piece, true);
  } else {
    instance.initialize_fn = code.create_run_mode_code(
      pieces.initialize,
      `initialize (${display})`,
    );
  }
  if (is_resettable) {
    instance.reset_fn = code.create_run_mode_code(pieces.reset, `reset (${display})`);
  }
  // Made by the first initializer that runs and then shared by the others of this instance.
  let context: AuthorValue;
  for (const [id, state] of Object.entries(states)) {
    const { caption, initialization_code, value, is_list } = state;
    if (!caption || !initialization_code?.fn) continue;
    // Stands as the state's value until code publishes one.
    instance.state(id, () => {
      // Compiling sits inside the function, so it waits until the state's first value is asked
      // for.
      const compute = code.create_run_mode_code(
        initialization_code,
        `initializeState_${caption}(${display})`,
      );
      // The instance's shared checker is what ends a loop: if properties.full is an expression
      // that reads this state, the second read of full gives null instead of coming back here
      // without end.
      const properties = make_properties_object(plugin, record, instance, {
        recursion_checker: instance.is_getting_property,
      });
      context ??= make_context_object(plugin, { instance });
      return code.run_with_error({ element: instance }, () => {
        const given = compute?.(properties, context);
        // A typed state takes the converted value, or undefined when the conversion gives nothing;
        // without a type the code's result is kept as it is.
        return value ? convert_from_js_to_kestro(given, instance, value, is_list)?.value : given;
      });
    });
  }
}
