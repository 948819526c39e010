/*
 * Reads a stored style and answers element questions for it, with fixed values, app settings or
 * the definition of the element type it serves. type() chooses that definition through E_object(),
 * and field names, defaults, platforms and editor fields follow from it. HybridStyle overrides
 * type() alone and thereby moves these answers to another type over the same JSON. Separately,
 * precompute() flattens the stored properties into static values and marks those that a state can
 * change.
 */
import { NOT_STATIC_PROP } from '@/constants/elements';
import {
  get_short_display,
  get_states_from_raw_json,
} from '@/core/core_elements/core_elements_utilities/element_helpers';
import type { EditorLib } from '@/editor/host';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { EditorField, FieldNames, FieldsMetadata } from '@/lang/contracts/fields';
import type { AuthorValue, JSONNode } from '@/lang/contracts/values';
import { get_static } from '@/lang/expressions/static_values';
import { visible_entries } from '@/lang/json/json_keys';
import { expand, S } from '@/lang/json/shrinks';
import {
  create,
  type EnhancedArray,
  enhance_array,
  HasProperties,
  new_element,
} from '@/lang/nodes';
import { type LibObject, or_throw } from '@/lib';
import * as logger from '@/logger';
import { cache_methods, run_cache, run_cache_1_param } from '@/u/shared/cached';
import { is_edit_mode } from '@/u/shared/run_environment';
import { load_element_definition } from './definition';
import type { Precomputed } from './ElementProperties';
import { for_mode } from './for_mode';
import type { GenericElement } from './GenericElement';
import { missing_element } from './missing_element';
import type { StyleState } from './StyleState';
import type { Transition } from './Transition';

/** A named style. It also answers what an instance asks of an element, so that it can be shown. */
export class Style extends HasProperties {
  static override lang_constructor = 'Style';

  /**
   * Filled on the first request outside edit mode and then kept as long as this object.
   */
  private precomputed: Precomputed | undefined;

  name(): string {
    return this.json.name();
  }
  override id(): string {
    return this.name();
  }
  /** The type of the elements that the style serves. */
  override type(): string {
    return this.json.text('type') ?? '';
  }
  E_object(): ElementDefinition {
    return load_element_definition(this.type()) ?? missing_element;
  }

  override field_names(): FieldNames {
    return this.E_object().field_names ?? {};
  }
  override get_default(name: string): AuthorValue {
    const E = this.E_object();
    // A definition with default_value decides alone, even when it answers undefined; the inherited
    // default serves only definitions without that method.
    return E.default_value ? E.default_value(name) : super.get_default(name);
  }
  get_styleable_static_property(name: string, _flag?: boolean): AuthorValue {
    return this.get_static_property(name);
  }
  /** The static values as stored; the mark for what the style's own states can change. */
  get_precomputed(): Precomputed {
    // While editing, the values are worked out at each call, so a changed property or state shows
    // at once.
    if (is_edit_mode()) return precompute(this);
    this.precomputed ??= precompute(this);
    return this.precomputed;
  }
  states(): StyleState[] {
    return get_states_from_raw_json(this.json).map((json) => create('StyleState', json));
  }
  state_by_name(key: string): StyleState {
    return create('StyleState', this.json.child('states').child(key));
  }
  transitions(): EnhancedArray<Transition> {
    const transitions = this.json.child('transitions').children();
    return enhance_array(transitions.map((json) => create('Transition', json, this)));
  }
  transition(name: string): Transition {
    return create('Transition', this.json.child('transitions').child(name), this);
  }
  /** The same style, read as one of elements of another type. */
  for_element_type(type: string): Style {
    const serves = type === 'CustomElement' || type === this.type();
    // A style of type Button returns itself for Button and for CustomElement; for Group it gives a
    // HybridStyle over the same JSON whose type() is Group.
    return serves ? this : new HybridStyle(this.json, type);
  }

  is_style(): boolean {
    return true;
  }
  override root(): null {
    // Callers that go on from the root must allow for null, as Transition does when it picks a
    // tab.
    return null;
  }
  get_style_id(): null {
    return null;
  }
  get_style_if_exists(): null {
    return null;
  }
  context_element(): this {
    return this;
  }
  element_version(_drawn?: boolean): number {
    return this.app().get_public_setting('style_version');
  }
  get_width(): number {
    // The default of the type, not a width stored on the style.
    return this.get_default('width');
  }
  get_height(): number {
    return this.get_default('height');
  }
  force_fixed(): boolean {
    return false;
  }
  is_responsive_v1(): boolean {
    return true;
  }
  use_responsive_algorithm(): boolean {
    return this.app().get_public_setting('no_legacy_responsive');
  }
  supported_platforms(): 'web' | 'mobile' | 'both' {
    return this.E_object().supported_platforms ?? 'both';
  }
  use_mobile_properties(): boolean {
    // Needs both a mobile app and a type that supports it. With a definition that says 'web', this
    // is false even if the app has both platforms; with none named, 'both' applies.
    return this.app().has_mobile_app() && ['mobile', 'both'].includes(this.supported_platforms());
  }
  use_web_properties(): boolean {
    return this.app().has_web_app() && ['web', 'both'].includes(this.supported_platforms());
  }
  get_type_display(): string {
    return get_short_display(this.type());
  }
  get_ktype_id(): string {
    return `style.${this.type()}`;
  }
  get_property_applications(): AuthorValue[] {
    return this.E_object().property_applications ?? [];
  }

  // For the editor.

  _fields(flag?: boolean): EditorField[] | undefined {
    return this.E_object().fields?.(this, flag);
  }
  override get_field_metadata(): FieldsMetadata | undefined {
    return this.E_object().get_field_metadata?.(this);
  }
  property_supports_states(): boolean {
    return true;
  }
  property_supports_transitions(): boolean {
    return true;
  }
  mandatory_sections(): string[] {
    return [];
  }
  default_property_tab(): string {
    return 'appearance';
  }
  property_tabs(): string[] {
    return ['layout', 'transitions', 'appearance'];
  }
  property_sections(mode: string): unknown {
    // Sections of the mode itself stand before the common ones. With for_mode undefined, as in
    // this build, the optional access yields undefined for every mode.
    return for_mode?.[mode] ?? for_mode?.all;
  }
  /** The element that the property panel shows for the style. */
  get_element_from_style(): GenericElement | null {
    // A style that isn't stored has no element to show, and nothing may be written for it below.
    if (!this.json.exists()) return null;
    const id = this.json.id();
    // An id alone is not enough: looking it up must lead to a node that has a type.
    const has_typed_node = !!id && this.json.by_id(id).child('type').exists();
    // Despite its name this method can write: a style without a usable id is given one before its
    // element is made. Page styles are left as they are.
    if (!has_typed_node && this.type() !== 'Page') {
      logger.warn('legacy situation, no id or type on style', {
        path: this.path(),
        value: this.raw(),
      });
      // The name serves as the id. It is stored before the id cache is set, so the raw data handed
      // over there is read after the change.
      this.json.child('id').set(this.name(), { name: 'LegacyStyleChange' });
      (or_throw() as LibObject & EditorLib).changes.set_id_cache({
        json: this.json,
        data: this.raw(),
      });
    }
    return new_element(this.json, true);
  }

  static {
    cache_methods(Style, run_cache, ['field_names', 'states']);
    // Takes the cache for one parameter because the result depends on the type asked for.
    cache_methods(Style, run_cache_1_param, ['for_element_type']);
  }
}

/** A style read as one of elements of another type. */
export class HybridStyle extends Style {
  /**
   * Assigned only after the base constructor returns, so type() must not be relied on during that
   * constructor.
   */
  private readonly asked_type: string;

  constructor(json: JSONNode, type: string) {
    super(json);
    this.asked_type = type;
  }
  override type(): string {
    return this.asked_type;
  }
}

/**
 * Static values go in first and the marks of the states second, so a mark replaces a value. With a
 * stored width of 100 and a state that sets width, the result for width is NOT_STATIC_PROP. A
 * property that only a state sets gets the mark too.
 */
function precompute(style: Style): Precomputed {
  // Without a prototype, a lookup of a name such as 'constructor' finds nothing inherited.
  const values: Precomputed = Object.create(null);
  const stored = style.json._raw_child(S.properties) ?? {};
  // Names are stored in a short form, so they are expanded to match the full names that states
  // report.
  for (const [name, value] of visible_entries(stored)) values[expand(name)] = get_static(value);
  for (const state of style.states()) {
    for (const name of state.property_names()) values[name] = NOT_STATIC_PROP;
  }
  return values;
}
