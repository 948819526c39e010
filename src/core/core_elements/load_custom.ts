/*
 * Turns the definition of a reusable element into one element type record. `load_custom` runs
 * `build` through a cache keyed by the definition's id; `build` looks the definition up, picks the
 * built-in type that serves as base, and merges the records that the helpers below make from the
 * two. Most functions in the result close over the definition and read it when they are called,
 * while plain values such as `uses_css_responsive` are read once, during the build. An id without
 * a definition takes the same path with `CustomMissing()` as its base.
 */
import { CUSTOM_PROP_IDENTIFIER } from '@/constants/groups';
import type { ElementInstance } from '@/core/element_instance';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { CustomDefinition as CustomDefinitionNode } from '@/lang/elements/CustomDefinition';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { ServerElementInstance } from '@/lang/elements/ServerElementInstance';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { create, enhance_array } from '@/lang/nodes';
import { or_throw } from '@/lib';
import { error } from '@/logger';
import { autorun_cache } from '@/u/shared/async/autorun_cache';
import { FakeKey, WaitFor } from '@/u/shared/async/k_async';
import { OwnerError } from '@/u/shared/errors';
import { incremental_for_each } from '@/u/shared/incremental';
import { on_native_app } from '@/u/shared/run_environment';
import { panel } from './core_elements_utilities/panel';
import { web_half_of_reusable } from './core_elements_utilities/web_layer';
import { placement_fields } from './reusable/fields';
import { is_offline_banner, lookups_in } from './reusable/lookups';
import { CustomMissing, missing_custom_definition } from './reusable/missing_definition';
import { placement_metadata, placement_rows } from './reusable/placement_rows';
import { customParameterMessages, registerCustomParameterStates } from './shared/custom_parameters';

/** The definition of a reusable element; of one that was deleted, what stands in its place. */
export function CustomDefinition(custom_id: string | null | undefined): CustomDefinitionNode {
  // A null or undefined id is looked up as null. Whatever is not found comes back as the one
  // shared `missing_custom_definition` object, which lets `build` recognise it by identity.
  const definition = or_throw()
    .app()
    .custom_definition(custom_id ?? null);
  return definition?.exists() ? definition : missing_custom_definition;
}

/**
 * The element type that a reusable element makes: one record for all elements that show it. Place,
 * size, visibility and parameters come from such an element, all else from the definition, and how
 * it behaves from the built-in type that the definition names.
 */
export const load_custom: (custom_id: string) => ElementDefinition = autorun_cache(build);

function build(custom_id: string): ElementDefinition {
  const definition = CustomDefinition(custom_id);
  const is_missing = definition === missing_custom_definition;
  // This only logs; the build goes on and still returns a record.
  if (is_missing) report_if_listed(custom_id);
  // A definition without an `element_type` method, or with an empty answer from it, is built on
  // 'Group'.
  const type = definition.element_type?.() ?? 'Group';
  // Its placement would look like a group.
  if (type === 'Popup' && on_native_app()) throw new OwnerError('Popups open on web pages only');
  const { load_plugin, plugin_prefixes } = or_throw();
  // The type is joined to the element prefix to make the plugin's name. A missing definition loads
  // no plugin.
  const base: ElementDefinition = is_missing
    ? CustomMissing()
    : load_plugin(plugin_prefixes.element + type);
  // The order of the spreads decides: a key in a later record replaces the same key above it, even
  // when its value is undefined. `layout` can thus override what `behaviour_of` copied, and
  // `web_half_of_reusable` has the last word.
  return {
    ...behaviour_of(base),
    ...layout(definition, base),
    ...lookups_in(definition),
    ...registration(definition, base),
    ...workflows(definition),
    base_name: base.plugin_retrieved_name,
    is_popup: type === 'Popup',
    custom_definition: () => definition,
    custom_states: definition.states(),
    // Asked of the definition at each call, unlike `custom_states` above, which keeps what
    // `states()` returned during the build.
    element_custom_states: () => definition.element_custom_states(),
    element_custom_state: (name) => definition.element_custom_state(name),
    field_names: placement_fields(definition, type),
    ...panel,
    _fields: (element) => placement_rows(definition, element),
    _fields_metadata: (element) => placement_metadata(definition, element),
    styleable_properties: { greyout_color: false, greyout_blur: false },
    // The outer call hands out the transformer; the transformer takes no notice of its arguments
    // and answers from the definition.
    get_style_if_exists_transformer: () => () => definition.get_style_if_exists(),
    states_transformer: () => () => definition.states(),
    // An offline banner starts hidden whatever the base says. Otherwise the base decides, and a
    // base that gives no answer means visible.
    is_visible_on_page_load: (element) =>
      !is_offline_banner(element) && answer(base.is_visible_on_page_load, element, true),
    // A transition stored on the element itself wins over the definition's transition of the same
    // name.
    transition(name, element) {
      const own = element.json.child('transitions').child(name);
      return own.exists() ? create('Transition', own, element) : definition.transition(name);
    },
    // The parameters' messages go in first, so the base finds them in `messages` and can replace
    // one of the same name.
    add_specific_messages(messages, element) {
      if (!is_missing) Object.assign(messages, customParameterMessages(definition));
      base.add_specific_messages?.(messages, element);
    },
    ...web_half_of_reusable(definition, base),
  };
}

/** The index of names may still know a definition that the index of places has lost. */
function report_if_listed(custom_id: string): void {
  // The index is keyed by name, so the id is searched among its values. An id that is not listed
  // there returns without a log entry; one that is listed means the two indexes disagree, and the
  // keys of both places are logged for comparison.
  const by_name: Record<string, { id: string }> = or_throw().derived('CustomByNameV2').content();
  if (!Object.values(by_name ?? {}).some(({ id }) => id === custom_id)) return;
  const { json } = or_throw().app();
  error('custom element exists but not found while rendering. possible id_to_path issue', {
    custom_id,
    id_to_path_keys: json.child('_index').child('id_to_path').child_names(),
    element_definitions_keys: json.child('element_definitions').child_names(),
    app_json_asset_generation_fiber_id: json.child('generation_fiber_id').get(),
  });
}

/**
 * Takes a plain value or a function of the element. Only null and undefined give way to
 * `otherwise`: a given `false` stays false, while undefined with `otherwise` true yields true.
 */
function answer<T>(
  given: T | ((element: GenericElement) => T) | undefined,
  element: GenericElement,
  otherwise: T,
): T {
  const value = given instanceof Function ? given(element) : given;
  return value ?? otherwise;
}

/**
 * Keys are copied one by one, so a new key on a built-in type does not reach reusable elements
 * until it is added here. `goes_on_document_for_drawing` falls back to `goes_on_document`, then to
 * false: a base that sets only `goes_on_document: true` gets true for both.
 */
const behaviour_of = (base: ElementDefinition): ElementDefinition => ({
  get_messages: base.get_messages,
  get_private_messages: base.get_private_messages,
  answers: base.answers,
  first_states: base.first_states,
  get_states: base.get_states,
  get_state_value: base.get_state_value,
  default_group_data: base.default_group_data,
  property_applications: base.property_applications,
  can_have_children: base.can_have_children,
  can_defer_drawing: base.can_defer_drawing ?? false,
  can_animate: base.can_animate,
  no_size_when_hidden: base.no_size_when_hidden,
  render_when_invisible: base.render_when_invisible,
  do_show: base.do_show,
  do_hide: base.do_hide,
  modal: base.modal,
  attach_to_body: base.attach_to_body,
  added_to_container: base.added_to_container,
  goes_on_document: base.goes_on_document ?? false,
  goes_on_document_for_drawing: base.goes_on_document_for_drawing ?? base.goes_on_document ?? false,
  not_draggable: base.not_draggable ?? false,
  not_max_adjustable: base.not_max_adjustable,
  uses_inset_instead_of_margin: base.uses_inset_instead_of_margin,
  change_cursor_style_if_clickable: true,
  get_html: base.get_html,
  get_children_canvas: base.get_children_canvas,
  position_canvas: base.position_canvas,
  notify_width: base.notify_width,
});

const layout = (definition: CustomDefinitionNode, base: ElementDefinition): ElementDefinition => ({
  uses_css_responsive: definition.get_responsive_version() > 0,
  can_fit_width: true,
  can_fit_height: true,
  is_restricted_container: true,
  get_min_width: definition.use_responsive_algorithm() ? base.get_min_width : undefined,
  // True means that the size is locked. Both the surrounding root and the definition must use the
  // responsive algorithm before resizing is possible, and an element without a root counts as not
  // responsive. With both responsive and version 1, a 'fixed' container stays locked while a 'row'
  // one can be resized.
  not_resizable(element) {
    const is_responsive = !!element.root()?.use_responsive_algorithm();
    if (!is_responsive || !definition.use_responsive_algorithm()) return true;
    return definition.get_responsive_version() > 0 && definition.container_layout() === 'fixed';
  },
});

const registration = (
  definition: CustomDefinitionNode,
  base: ElementDefinition,
): ElementDefinition => ({
  register(instance) {
    // Stops here and in `register_children` for an instance nested in its own definition, so
    // neither its workflows nor its children are registered.
    if (instance.is_self_nested_custom()) return;
    instance.split_namespace();
    // Expressions inside name the placement by the definition that they stand in.
    instance.add_to_namespace(instance, definition.id() as string);
    // Runs after the namespace is split and the placement is named in it, since parameter values
    // and workflows are evaluated against this instance. The base's own `register` comes last.
    if (instance.run_mode()) register_in_run_mode(instance, definition);
    base.register?.(instance);
  },
  // A base with its own way of registering children takes precedence; otherwise the children are
  // the definition's elements.
  register_children(instance) {
    if (instance.is_self_nested_custom() || !instance.element.can_have_children()) return;
    if (base.register_children) base.register_children(instance);
    else instance._default_register_children(definition.elements());
  },
  create_server_children(instance: ServerElementInstance) {
    incremental_for_each(definition.elements().to_array(), (element: GenericElement) => {
      if (element.exists()) instance.children.push(new ServerElementInstance(element, instance));
    });
  },
});

function register_in_run_mode(instance: ElementInstance, definition: CustomDefinitionNode): void {
  const events = definition.events();
  if (events.length) {
    // When `can_register_workflows` returns nothing, `FakeKey()` gives `WaitFor` a key all the
    // same.
    WaitFor(instance.can_register_workflows() ?? FakeKey(), () =>
      instance.register_workflows(events),
    );
  }
  // Stands outside `WaitFor`, so the parameter states do not wait for the workflows. Each value is
  // read from the placement, under the prefix followed by the parameter's id.
  registerCustomParameterStates(instance, definition, (param_id) =>
    evaluate_property(instance, CUSTOM_PROP_IDENTIFIER + param_id),
  );
}

/** Those of the view around the element, then those that the definition brings. */
const workflows = (definition: CustomDefinitionNode): ElementDefinition => ({
  get_definition_workflows: () => definition.events(),
  get_visible_workflows: (element) =>
    enhance_array([...(element.root()?.events() ?? []), ...definition.events()]),
  // The same element goes by two ids: its own in the view around it, the definition's inside the
  // definition. One matching event on each side gives an array of two, the surrounding view's
  // first.
  get_related_workflows: (element) => (event_type) => {
    const around = element.root()?.events_by_element().get(element.id()) ?? [];
    const own = definition.events_by_element().get(definition.id()) ?? [];
    return enhance_array([...around, ...own].filter((event) => event.type() === event_type));
  },
});
