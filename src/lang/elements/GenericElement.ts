import {
  element_find_expressions,
  get_short_display,
} from '@/core/core_elements/core_elements_utilities/element_helpers';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue, JSONNode } from '@/lang/contracts/values';
import type { Expression } from '@/lang/expressions/Expression';
import { get_static } from '@/lang/expressions/static_values';
import { S } from '@/lang/json/shrinks';
import { custom_type_name, is_custom_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import {
  create,
  type EnhancedArray,
  enhance_array,
  filter_array,
  from_raw_array,
  has_type,
  type NodeFilter,
  new_element,
  new_event,
  new_expression,
  to_raw,
} from '@/lang/nodes';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { or_throw } from '@/lib';
import { cache_methods, run_cache, run_cache_1_param } from '@/u/shared/cached';
import { is_edit_mode, on_client } from '@/u/shared/run_environment';
import type { CustomState } from './CustomState';
import { load_element_definition } from './definition';
import { ElementLayout } from './ElementLayout';
import { missing_element } from './missing_element';
import type { Root } from './Root';
import { stored_member } from './stored_places';
import type { Transition } from './Transition';

type Elements = EnhancedArray<GenericElement>;

/** Where an element keeps those that its author may want again. Only the editor looks there. */
export const SOFT_DELETED_ELEMENTS = 'soft_deleted_elements';

/** Of all elements that start no workflow, which are most. */
let no_events: EnhancedArray<GenericEvent> | undefined;

const keeps_definitions = on_client() && !is_edit_mode();

/** An element of the app's definition. Its answers do not change while the app runs. */
export class GenericElement extends ElementLayout {
  static override lang_constructor = 'GenericElement';

  /** Set on nodes that stand for no stored element. */
  fake?: boolean;
  /** Kept here by who draws the element's instances, who alone knows how to read it. */
  notes: unknown = undefined;
  private readonly style_flag: boolean;
  private readonly given_type: string | undefined;
  private given_definition: ElementDefinition | undefined;

  constructor(json: JSONNode, style_flag = false, options: { _type?: string } = {}) {
    super(json);
    this.style_flag = style_flag;
    this.given_type = options._type;
  }

  /** Asked more often than anything else, so what can't change is kept here. */
  override get E(): ElementDefinition {
    if (this.given_definition) return this.given_definition;
    const definition = this.E_object();
    if (keeps_definitions) this.given_definition = definition;
    return definition;
  }
  override set E(definition: ElementDefinition) {
    this.given_definition = definition;
  }
  E_object(): ElementDefinition {
    if (this.type() !== 'CustomElement') {
      return load_element_definition(this.type()) ?? missing_element;
    }
    // As stored: any other way to read it would ask the definition that is about to load.
    const custom_id = get_static(this.json._raw_gchild(S.properties, S.custom_id));
    return or_throw().load_custom(custom_id);
  }
  override get definition_or_self(): GenericElement {
    return this.type() === 'CustomElement' ? (this.E.custom_definition?.() ?? this) : this;
  }

  /** All cells of a list have the properties of one element. */
  override get stored_node(): GenericElement {
    return this;
  }

  override type(): string {
    return this.given_type ?? this.json.text('type') ?? '';
  }
  default_name(): string | null {
    return this.json.text('default_name');
  }
  /** As the app's owner knows the element; the full form tells its type too. */
  get_name(full = false): string {
    const type = this.get_type_display();
    const name = this.json.text('name') || this.default_name() || type;
    return full && !name.startsWith(type) ? `${type} ${name}` : name;
  }
  override display(): string {
    return this.get_name();
  }
  /** The same at every drawing of the element. */
  ssr_key(): string {
    return this.id() as string;
  }
  /** Names the element where its node can't go. */
  dehydrate(): AuthorValue {
    return this.serialize();
  }
  get_ktype_id(): string {
    return `element.${this.id()}`;
  }
  override is_style(): boolean {
    return this.style_flag;
  }
  get_type_display(): string {
    return get_short_display(this.type());
  }
  context_element(): this {
    return this;
  }
  override get_changelog_type(): string {
    return 'Element';
  }
  override element_version(drawn = false): number {
    const stored = stored_member(this.json, 'element_version');
    const own = Number(stored ?? this.parent()?.root()?.element_version()) || 0;
    return drawn ? Math.max(own, this.get_style_if_exists()?.element_version() ?? 0) : own;
  }

  /** The page, view, reusable element or global element that holds this one. */
  override root(): Root | null {
    return this.parent()?.root() ?? null;
  }
  override parent(): GenericElement | null {
    const siblings = this.json.parent();
    const is_held = siblings?.name() === 'elements' || siblings?.name() === SOFT_DELETED_ELEMENTS;
    return is_held ? new_element(siblings.parent() as JSONNode) : null;
  }
  /** From the nearest outwards. */
  parents(type?: string): Elements {
    const found: GenericElement[] = [];
    for (let element = this.parent(); element; element = element.parent()) found.push(element);
    return filter_array(type, found);
  }
  is_root(): boolean {
    return false;
  }
  elements(): Elements {
    const stored = this.json.child('elements').children();
    return enhance_array(stored.filter(has_type).map((json) => new_element(json)));
  }
  /** All elements below this one, parents first. */
  private descendants(): GenericElement[] {
    return this.elements()
      .to_array()
      .flatMap((element) => [element, ...element.descendants()]);
  }
  find_elements_custom(type: string): Elements {
    return filter_array(type, this.descendants());
  }
  /** The types used here and below, each once. */
  get_element_types(): string[] {
    return [...new Set([this, ...this.descendants()].map((element) => element.type()))];
  }
  can_have_children(): boolean {
    return this.from_definition('can_have_children', false);
  }
  draws_own_children(): boolean {
    return this.from_definition('draws_own_children', false);
  }
  is_repeating(): boolean {
    return this.from_definition('is_repeating', false);
  }
  /** Of a view: its bars, which lie outside its element tree. */
  get_navigation_elements(): GenericElement[] {
    return this.from_definition('get_navigation_elements', []);
  }
  root_is_mobile(): boolean {
    return !!this.root()?.is_mobile();
  }
  use_mobile_properties(): boolean {
    return this.root_is_mobile();
  }
  use_web_properties(): boolean {
    return !this.root_is_mobile();
  }

  /** What draws all instances of the element on a web page; nothing for types without a component. */
  solid_component(): AuthorValue {
    return this.E.solid_component?.buildComponent(this);
  }

  /** The element's own, else its style's; it does not exist when neither animates the property. */
  transition(name: string): Transition | undefined {
    if (this.E.transition) return this.E.transition(name, this);
    const json = this.json.child('transitions').child(name);
    const styled = json.exists() ? undefined : this.get_style_if_exists()?.transition(name);
    return styled?.exists() ? styled : create('Transition', json, this);
  }

  /** Without them nobody needs to ask for each property. */
  has_transitions(): boolean {
    const stores_some = (node: { json: JSONNode } | null) =>
      !!node?.json.child('transitions').exists();
    return !!this.E.transition || stores_some(this) || stores_some(this.get_style_if_exists());
  }

  element_custom_states(): EnhancedArray<CustomState> {
    const states = this.definition_or_self.json.child('custom_states').children();
    return enhance_array(states.map((json) => create('CustomState', json)));
  }
  /** By its name or by its key in the definition. */
  element_custom_state(name: string): CustomState {
    const key = is_custom_type(name) ? custom_type_name(name) : name;
    const states = this.definition_or_self.json.child('custom_states');
    return create('CustomState', states.child(key));
  }
  /** The names of the states that every element of the type has. */
  get_states(): string[] {
    return this.from_definition('get_states', []);
  }
  get_state_value(name: string): KtypeObject {
    return ktypes.get(this.E.get_state_value?.(this, name) ?? 'null');
  }
  /** The names of the messages that workflows may send to the element. */
  get_messages(): string[] {
    return this.from_definition('get_messages', []);
  }
  add_specific_messages(messages: Record<string, MessageSpec>): void {
    this.E.add_specific_messages?.(messages, this);
  }

  /** The workflows stored with the node: those of a page or a reusable element. */
  events(): EnhancedArray<GenericEvent> {
    const workflows = this.json.child('workflows').children().filter(has_type);
    return enhance_array(workflows.map((json) => new_event(json) as GenericEvent));
  }
  /** The workflows that run on an event of this element. */
  get_related_workflows(event_type: string): EnhancedArray<GenericEvent> {
    const related = this.E.get_related_workflows?.(this);
    if (related) return related(event_type);
    const own_events = this.root()?.events_by_element().get(this.id());
    if (!own_events) {
      no_events ??= enhance_array([]);
      return no_events;
    }
    return enhance_array(own_events).filter((event) => event.type() === event_type);
  }
  get_visible_workflows(): EnhancedArray<GenericEvent> {
    const visible = this.E.get_visible_workflows?.(this);
    return visible ?? this.root()?.events() ?? enhance_array([]);
  }

  // For the editor.

  /** In the element, its states and workflows, and everything below it. */
  find_expressions(filter?: NodeFilter): EnhancedArray<Expression> {
    const found = element_find_expressions(to_raw(this), filter);
    return from_raw_array(this.json, new_expression, found);
  }
  /** Whether the author has switched the state on to see it; nobody does while the app runs. */
  is_on_edit_mode(_state: unknown): boolean {
    return false;
  }
  /** Whether the expression may read the value that the element brings for its own properties. */
  use_injected_datasource(expression: Expression): boolean {
    return !!this.E.use_injected_datasource?.(this, expression);
  }
  cant_delete(): boolean {
    return this.from_definition('cant_delete', false);
  }
  /** Whether it is a part of another element rather than one that an author places. */
  is_pseudo(): boolean {
    return !!this.E.is_pseudo;
  }
  set_property(name: string, value: AuthorValue): void {
    // Its expression may have to load first, which a write does by itself.
    const place = this.E.property_transformer
      ? this.property(name).json
      : this.json.child('properties').child(name);
    place.set(value);
  }
  commit_merge(): void {
    (this.app() as AuthorValue).commit_merge();
  }
  check_for_errors(_report: AuthorValue, _flag?: boolean): { children: AuthorValue[] } | undefined {
    return { children: this.properties() };
  }

  static {
    cache_methods(GenericElement, run_cache, [
      'id',
      'type',
      'exists',
      'root',
      'elements',
      'events',
    ]);
    cache_methods(GenericElement, run_cache, ['has_transitions', 'solid_component']);
    cache_methods(GenericElement, run_cache_1_param, ['element_version', 'get_related_workflows']);
  }
}
