/*
 * Turns the short definition of an element type into the full one that the runtime and the editor
 * use. make_element drives it: transform_element completes the definition in place, and then the
 * type is filed and its events are made known. Flags such as is_input and contains_group_data
 * decide which states, messages, answers and registration steps are added. Members that the type
 * brings itself are taken out before they are replaced, and are called or merged by what replaces
 * them. For this reason the order of steps matters, and a definition should pass through only
 * once.
 */
import { input_answers, register_input_states } from '@/core/core_elements/shared/inputs/states';
import { add_event } from '@/core/core_events/event_element_mapping';
import type { ElementInstance } from '@/core/element_instance';
import { register_style_property } from '@/core/style_properties';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { FieldRecord } from '@/lang/contracts/fields';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Root } from '@/lang/elements/Root';
import { WaitFor } from '@/u/shared/async/k_async';
import { UnexpectedError } from '@/u/shared/errors';
import { own } from '@/u/shared/k_object';
import { offer_members } from '@/u/shared/on_demand';
import { followed_by_own, lists_of_flags } from './builder_lists';
import { wrap_core_element } from './core_element_wrapping';
import { edit_controls } from './edit_controls';
import { add_get_data_messages } from './element_messages';
import { registered_elements } from './element_registry';
import { check_binding } from './element_rows';
import {
  follows_group_data,
  group_data_answers,
  read_group_data,
  register_group_data,
} from './element_utils';
import { panel } from './panel';
import { follow_visibility, visibility_field_names } from './visibility';
import { complete_for_web, web_half } from './web_layer';

/**
 * Completes the definition of an element type and files it under the type's name. Types of plugins
 * are not filed.
 */
export function make_element(
  type: string,
  definition: ElementDefinition,
  no_register = false,
): void {
  // Taken before the transformation, which replaces field_names by the merged fields. Read
  // afterwards, it would also register style properties that come from property applications, and
  // would merge the fields of every type at once.
  const own_fields = definition.field_names ?? {};
  transform_element(type, definition);
  if (!no_register) {
    registered_elements[type] = definition;
    for (const name of Object.keys(own_fields)) {
      if (own_fields[name]?.in_style) register_style_property(name);
    }
  }
  if (!definition.events?.length) return;
  // A new list, as the old one may be shared with another type: ['Pressed'] becomes ['Pressed',
  // 'OnError'] for this type alone. Types without events don't get OnError either.
  definition.events = [...definition.events, 'OnError'];
  for (const event of definition.events) add_event(event, type);
}

const required = [
  'is_input',
  'contains_group_data',
  'initialize',
  'add_an_invisible_div_on_the_top',
] as const;

/**
 * Adds, in place, what every element has and what follows from the definition's flags. What the
 * definition holds may belong to other types too, and is copied before it is changed.
 */
export function transform_element(type: string, definition: ElementDefinition): ElementDefinition {
  definition.plugin_name = type;
  Object.assign(definition, web_half(type));
  wrap_core_element(definition);
  for (const member of required) {
    // Only null and undefined count as missing, so a flag set to false passes. The steps above run
    // first and may still supply a member.
    if (definition[member] == null) {
      throw new UnexpectedError(`Error building ${type}: no value for ${member}`);
    }
  }
  complete_for_web(definition);
  const follows_visibility = !definition.starts_hidden && !definition.always_visible;
  definition.condition = condition(definition);
  // Gathered once, so whatever adds property applications has to run before this line.
  const parts = parts_of_fields(definition, follows_visibility);
  Object.assign(definition, default_values(parts, definition.defaults));
  // Kept aside because the members of the same names are replaced just below.
  const { field_names: own_fields, properties_for_new: own_for_new } = definition;
  // Only editors ask for them.
  offer_members(definition, {
    field_names() {
      // The edit controls come last and win over fields of the same name. They are left out of
      // parts, so default_value gives undefined for delete_element unless some part has such a
      // field.
      definition.field_names = field_names([...parts, edit_controls(type)], definition.defaults);
      return definition.field_names;
    },
    properties_for_new: () => properties_for_new(definition, own_for_new),
  });
  // Only a plain false hides the element at load; a missing value counts as visible.
  definition.is_visible_on_page_load = follows_visibility
    ? (element) => element.get_static_property('is_visible') !== false
    : () => !definition.starts_hidden;
  if (definition.is_input) add_event('InputChanged', type);

  const lists = lists_of_flags(definition);
  // This and register must be made before the answers are merged below, since both ask
  // has_group_data.
  definition.needs_register = needs_register(definition, follows_visibility);
  definition.register = register(definition, () => lists().get_states, follows_visibility);
  // The type's own functions are picked up here, before the assignments below overwrite them, and
  // are handed on to be called after the derived lists.
  const { get_states, get_messages, get_private_messages } = definition;
  definition.get_states = followed_by_own(lists, 'get_states', get_states);
  definition.get_messages = followed_by_own(lists, 'get_messages', get_messages);
  definition.get_private_messages = followed_by_own(
    lists,
    'get_private_messages',
    get_private_messages,
  );
  definition.add_specific_messages = add_specific_messages(definition);
  Object.assign(definition, panel);
  if (own_fields?.auto_binding) {
    // A check that the type brings itself is kept, and the one for bindings is then not added.
    definition.check_for_errors ??= (element, report) => check_binding(element, report);
  }
  if (has_group_data(definition)) definition.first_states = { group_data: read_group_data };
  // Later entries win, so an answer of the type itself replaces a shared one of the same name.
  // has_group_data is still asked of the old answers here, as the right side is worked out before
  // the assignment.
  definition.answers = {
    add_tab_index,
    scroll_to_self,
    ...(has_group_data(definition) && group_data_answers),
    ...(definition.is_input && input_answers),
    ...definition.answers,
  };
  return definition;
}

/** Where the type itself doesn't answer for its data. */
const has_group_data = ({ contains_group_data, answers }: ElementDefinition): boolean =>
  !!contains_group_data && !answers?.set_group_data;

function add_tab_index(instance: ElementInstance, value: AuthorValue): void {
  // A call without a value stores null, and outside run mode nothing is stored.
  if (instance.run_mode()) instance.state('tab_index', value ?? null);
}

/** On a phone the view scrolls to the element, and so many points further. */
function scroll_to_self(instance: ElementInstance, offset = 0): void {
  // Looks the view up afresh at each call, so that a scroll that had to wait finds a view that has
  // come since.
  const find_view = () => instance.getReactAnimatedRef()?.current;
  const scroll = () =>
    find_view()?.measure?.(
      (_x: number, _y: number, _width: number, _height: number, _left: number, top: number) =>
        instance.root_instance().message('scroll_to_element', top, offset),
    );
  // Without a component there is no view to wait for. The call then does nothing if none is found.
  if (find_view() || !instance.has_component) {
    scroll();
    return;
  }
  // A view that never changes is at hand once somebody wants to know its size.
  instance.state('run_on_layout', true);
  WaitFor(instance.setup_sizing_key, scroll);
}

function condition({ supported_platforms, condition: own }: ElementDefinition) {
  return (root?: Root | null): boolean => {
    // No root counts as web: a type for 'mobile' is refused there and one for 'web' allowed. For
    // 'both', or with no platform given, the next line never refuses.
    const is_mobile = !!root?.is_mobile();
    if (supported_platforms === (is_mobile ? 'web' : 'mobile')) return false;
    return own ? own(root) : true;
  };
}

type Fields = Record<string, FieldRecord>;

/**
 * The order decides which field holds when names repeat: property applications override the type's
 * own fields, and visibility overrides both.
 */
const parts_of_fields = (
  { field_names: own = {}, property_applications = [] }: ElementDefinition,
  follows_visibility: boolean,
): Fields[] => [
  own,
  ...property_applications.map((application) => application.field_names),
  ...(follows_visibility ? [visibility_field_names] : []),
];

function field_names(parts: Fields[], defaults: ElementDefinition['defaults'] = {}): Fields {
  const fields: Fields = Object.assign({}, ...parts);
  for (const [name, value] of Object.entries(defaults)) {
    const field = Object.hasOwn(fields, name) && fields[name];
    // Replaces the field by a copy, since the original may belong to other types too. A default
    // for a name without a field is ignored.
    if (field && value != null) fields[name] = { ...field, default: value };
  }
  return fields;
}

/** All that a running app asks of the fields: a view reads the defaults of few. */
function default_values(
  parts: Fields[],
  defaults: ElementDefinition['defaults'],
): Pick<ElementDefinition, 'default_value' | 'known_defaults'> {
  // Without a prototype: authors name fields.
  const known: Record<string, AuthorValue> = Object.create(null);
  const find = (name: string): AuthorValue => {
    // Where several have a field of the name, the last holds.
    for (let at = parts.length - 1; at >= 0; at--) {
      const fields = parts[at] as Fields;
      if (!(name in fields && Object.hasOwn(fields, name))) continue;
      // A field without any default gives null, while a name that no part has gives undefined.
      // Callers can thus tell the two apart.
      return own(defaults, name) ?? fields[name]?.default ?? null;
    }
    return undefined;
  };
  return {
    known_defaults: known,
    default_value(name) {
      // Tests for the key and not the value, so that null and undefined are remembered too and not
      // searched for again.
      if (!(name in known)) known[name] = find(name);
      return known[name];
    },
  };
}

/** Some are worked out when an element is made: they are copied unread. */
function properties_for_new(
  { property_applications = [] }: ElementDefinition,
  own: ElementDefinition['properties_for_new'],
): Record<string, AuthorValue> {
  const applied = property_applications.map((one) => one.properties_for_new);
  const properties = {};
  for (const given of [own, ...applied]) {
    // Copying descriptors carries getters over as getters. Where names repeat, the property
    // applications come after the type's own and win.
    Object.defineProperties(properties, Object.getOwnPropertyDescriptors(given ?? {}));
  }
  return properties;
}

function register(
  definition: ElementDefinition,
  states: () => string[],
  follows_visibility: boolean,
) {
  const own = definition.register;
  // Asked now and not at registration: by then the shared answers have been merged in, and an
  // answer for set_group_data among them would be taken for the type's own.
  const has_data = has_group_data(definition);
  return (instance: ElementInstance): void => {
    // The type's own registration goes first; what the flags call for comes after it.
    own?.call(definition, instance);
    const runs = instance.run_mode();
    if (runs && has_data) register_group_data(instance);
    if (follows_visibility && (runs || instance.responsive_mode())) follow_visibility(instance);
    // The list of states is asked for only now, when an instance registers.
    if (definition.is_input) register_input_states(definition, states(), instance);
  };
}

/** Most elements are always visible and show no data: then there is nothing to follow. */
function needs_register(definition: ElementDefinition, follows_visibility: boolean) {
  const has_data = has_group_data(definition);
  const does_more = !!definition.register || !!definition.is_input;
  const may_hide = (element: GenericElement): boolean => {
    // The default applies only when is_visible is undefined. Anything but a plain true, an
    // expression for instance, means that the element may hide and has to be followed.
    const { is_visible = definition.default_value?.('is_visible') } = element.get_precomputed();
    return is_visible !== true;
  };
  return (element: GenericElement): boolean =>
    does_more ||
    (has_data && follows_group_data(element)) ||
    (follows_visibility && may_hide(element));
}

function add_specific_messages(definition: ElementDefinition) {
  const own = definition.add_specific_messages;
  return (messages: Record<string, MessageSpec>, element: GenericElement): void => {
    // Inputs that are lists get no shared messages for their value here.
    if (definition.is_input && !definition.is_list) {
      const get_ktype = () => element.get_state_value('value');
      add_get_data_messages(messages, get_ktype, definition.is_checkbox);
    }
    if (definition.is_pseudo && element.type() === 'TableMainAxis') {
      messages.get_data = {
        description: "'s Table",
        section: 'States',
        is_client_state: true,
        ret_ktype: element.parent()?.get_ktype_id() ?? 'null',
        fn: (instance?: ElementInstance) => instance?.parent(),
      };
    }
    if (definition.contains_group_data) add_group_data_message(messages, element);
    // Runs last, so the type can replace or remove messages that were added above.
    own?.call(definition, messages, element);
  };
}

function add_group_data_message(
  messages: Record<string, MessageSpec>,
  element: GenericElement,
): void {
  const ktype = element.get_state_value('group_data');
  // Data without a type has nothing to offer, so the message is left out.
  if (ktype.id() === 'null') return;
  messages.get_group_data = {
    description: `'s ${ktype.display()}`,
    section: 'Data Sources',
    is_client_state: true,
    ret_ktype: ktype,
    fn: (instance?: ElementInstance) => instance && ktype.cast(instance.state('group_data')),
  };
}

type Transformer = (instance: ElementInstance) => void;
/**
 * Kept by name: registering a name again replaces its function, which keeps its old place in the
 * order.
 */
const transformers = new Map<string, Transformer>();

/** For plugins: runs for every element when a web page first draws it. */
export function register_hook_transformer(name: string, transformer: Transformer): Transformer {
  transformers.set(name, transformer);
  return transformer;
}

export function run_transformers(instance: ElementInstance): void {
  // Runs in order of registration; an error in one stops those after it.
  for (const transformer of transformers.values()) transformer(instance);
}
