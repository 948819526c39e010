/*
 * Lets code that expects a definition keep working after the reusable element was deleted.
 * missing_custom_definition answers each supported call with an empty or neutral result, and
 * CustomMissing supplies an element type that draws a short notice and has no states or messages.
 */
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { CustomDefinition } from '@/lang/elements/CustomDefinition';
import { EmptyJSON } from '@/lang/json';
import { enhance_array, new_expression } from '@/lang/nodes';
import { or_throw } from '@/lib';

const no_nodes = () => enhance_array([]);
const nothing = () => undefined;
/**
 * Needs a current app when it is called, since the empty JSON is built on that app's JSON.
 */
const nowhere = (search: string) => EmptyJSON(or_throw().app().json, null, search);

/**
 * The cast to CustomDefinition goes through unknown, so the type checker doesn't report members
 * that are absent here. A method that callers begin to use on definitions must be added by hand,
 * or the call fails at run time.
 */
const members = {
  missing: true,
  // A getter, so that the app is looked up on reading and not while the module loads.
  get json() {
    return nowhere('missing def');
  },
  id: () => 'missing',
  toUniqueString: () => 'MissingDef',
  // Refers to a constant declared further down, which works because the function body runs only
  // after the module has loaded.
  property: () => new_expression(nowhere('property on missing def'), missing_custom_definition),
  field_names: () => ({}),
  get_static_property: nothing,
  get_default: nothing,
  get_style_if_exists: nothing,
  get_style: nothing,
  transition: nothing,
  events: no_nodes,
  events_by_element: () => new Map(),
  elements: no_nodes,
  states: no_nodes,
  element_custom_states: no_nodes,
  element_custom_state: () => null,
  can_have_children: () => false,
  add_specific_messages() {},
  container_layout: () => null,
  get_responsive_version: () => 0,
  use_responsive_algorithm: () => false,
  raw: () => ({}),
};

/** Answers for the definition of a reusable element that was deleted: nothing is stored in it. */
export const missing_custom_definition = members as unknown as CustomDefinition;

/** The type on which such an element is built. */
export const CustomMissing = (): ElementDefinition => ({
  get_html: () => '<div>Deleted reusable element</div>',
  initialize() {},
  add_specific_messages() {},
  get_messages: () => [],
  get_states: () => [],
  get_private_messages: () => [],
  get_state_value: nothing,
  get_children_canvas: nothing,
  can_have_children: false,
  is_visible_on_page_load: true,
  property_applications: [],
});
