import { NOT_STATIC_PROP } from '@/constants/elements';
import { DETECT_FIELD_NAMES } from '@/constants/lang';
import { get_states_from_raw_json } from '@/core/core_elements/core_elements_utilities/element_helpers';
import { get_style_properties, is_style_property } from '@/core/style_properties';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { EditorField, FieldNames, FieldRecord, FieldsMetadata } from '@/lang/contracts/fields';
import type { AuthorValue } from '@/lang/contracts/values';
import { allow_overrides_check } from '@/lang/evaluation/allow_overrides_check';
import { get_unmapped_properties } from '@/lang/evaluation/property_mapping';
import type { Expression } from '@/lang/expressions/Expression';
import { get_static, is_static } from '@/lang/expressions/static_values';
import { visible_entries } from '@/lang/json/json_keys';
import { expand, S } from '@/lang/json/shrinks';
import { create, HasID } from '@/lang/nodes';
import { run_cache } from '@/u/shared/cached';
import { get_or_make } from '@/u/shared/get_or_make';
import { own } from '@/u/shared/k_object';
import { is_edit_mode } from '@/u/shared/run_environment';
import type { State } from './State';
import type { Style } from './Style';
import { stored_member, stored_property } from './stored_places';

const NONE: ReadonlySet<string> = new Set();

/** Property names to their static values, or to the mark of those that have none. */
export type Precomputed = Record<string, AuthorValue>;

/**
 * The values that an element, its style, its states and its type's defaults give its properties.
 *
 * The definition of a reusable element answers for the element that shows it: its transformers are
 * given the element's own look-up and give the one to use.
 */
export abstract class ElementProperties extends HasID {
  private precomputed: Precomputed | undefined;
  /** By property name: what evaluation shares between all instances of the element. */
  _property_watcher_fns: Map<string, AuthorValue> | undefined;

  /** The definition of the element's type. */
  abstract get E(): ElementDefinition;
  /** The version it was stored under; with `drawn`, the one that it is drawn with. */
  abstract element_version(drawn?: boolean): number;
  abstract is_style(): boolean;
  /** The node whose stored properties this one has. */
  abstract get stored_node(): ElementProperties;
  /** The reusable definition that the element shows, else the element itself. */
  abstract get definition_or_self(): ElementProperties;

  /** The definition's answer: a value, or a function of the node. */
  protected from_definition<T>(name: keyof ElementDefinition, otherwise: T): T {
    const { E } = this;
    const answer: AuthorValue = E[name];
    return (typeof answer === 'function' ? answer.call(E, this) : answer) ?? otherwise;
  }

  override property(name: string): Expression {
    const transformer = this.E.property_transformer;
    return transformer
      ? transformer(this, (asked: string) => super.property(asked))(name)
      : super.property(name);
  }
  override get_static_property(name: string, flag?: boolean): AuthorValue {
    const transformer = this.E.get_static_property_transformer;
    return transformer
      ? transformer(this, (asked: string) => super.get_static_property(asked))(name, flag)
      : super.get_static_property(name);
  }
  override get_default(name: string): AuthorValue {
    const transformer = this.E.default_transformer;
    return transformer
      ? transformer(this, (asked: string) => this.default_of_type(asked))(name)
      : this.default_of_type(name);
  }
  private default_of_type(name: string): AuthorValue {
    return this.known_defaults() ? this.default_value(name) : super.get_default(name);
  }
  /** What the type says of the field; nothing where it has no such field, or another way to tell. */
  default_value(name: string): AuthorValue {
    return this.E.default_value?.(name);
  }
  known_defaults(): Readonly<Precomputed> | undefined {
    return this.E.known_defaults;
  }

  override field_names(): FieldNames {
    return this.E.field_names ?? {};
  }
  field(name: string): FieldRecord | undefined {
    const names = this.field_names();
    return names === DETECT_FIELD_NAMES ? undefined : own(names, name);
  }
  /** The fields of the editor's property panel. */
  fields(flag?: boolean): EditorField[] {
    return this._fields(flag);
  }
  _fields(flag?: boolean): EditorField[] {
    return this.E.fields?.(this, flag) ?? [];
  }
  /** How the panel offers the property of that name. */
  _field_data(name: string): EditorField | undefined {
    return this.fields(true).find((field) => field.name === name);
  }
  override get_field_metadata(): FieldsMetadata | undefined {
    return this.E.get_field_metadata?.(this);
  }
  get_property_applications(): AuthorValue[] {
    return this.E.property_applications ?? [];
  }

  get_style_id(): string | null {
    return this.is_style() ? null : stored_member(this.json, 'style');
  }
  get_style(): Style | null {
    const name = this.get_style_id();
    return name === null ? null : this.app().style(name);
  }
  get_style_if_exists(): Style | null {
    const transformer = this.E.get_style_if_exists_transformer;
    return transformer ? (transformer(this, () => this.own_style())() ?? null) : this.own_style();
  }
  protected own_style(): Style | null {
    const style = this.get_style();
    return style?.exists() ? style : null;
  }
  /** The definition's own word counts before the names that any style may carry. */
  is_styleable_property(name: string): boolean {
    return own(this.E.styleable_properties, name) ?? is_style_property(name);
  }
  get_styleable_properties(): Record<string, boolean> {
    return { ...get_style_properties(), ...this.E.styleable_properties };
  }

  /** In stored order: of those that are on, the last wins. */
  states(): State[] {
    const transformer = this.E.states_transformer;
    return transformer ? transformer(this, () => this.own_states())() : this.own_states();
  }
  protected own_states(): State[] {
    return get_states_from_raw_json(this.json).map((json) => create('State', json));
  }
  /** What conditional states can change, under the names that the element is drawn with. */
  protected names_set_by_states(): ReadonlySet<string> {
    const states = this.states();
    const of_style_states = this.get_style_if_exists()?.states() ?? [];
    if (!states.length && !of_style_states.length) return NONE;
    const [stored, drawn] = [this.element_version(false), this.element_version(true)];
    const of_element = states
      .flatMap((state) => state.property_names())
      .flatMap((name) => {
        const renamed = get_unmapped_properties(stored, drawn, name);
        return renamed.length ? renamed : [name];
      });
    const of_style = of_style_states
      .flatMap((state) => state.property_names())
      .filter((name) => this.is_styleable_property(name));
    return new Set([...of_element, ...of_style]);
  }

  /** The value before conditional states; with `only_static`, the mark where it is not fixed. */
  get_styleable_static_property(name: string, only_static = false): AuthorValue {
    const known = this.stored_node.precomputed?.[name];
    // Records are given as they are stored.
    const is_plain = known === null || typeof known !== 'object';
    if (is_plain && known !== undefined && known !== NOT_STATIC_PROP) return known;
    if (only_static && this.names_set_by_states().has(name)) return NOT_STATIC_PROP;
    const source = this.deciding_style(name) ?? this;
    if (only_static) {
      const stored = stored_property(source, name);
      if (!is_static(stored)) return NOT_STATIC_PROP;
      const value = get_static(stored);
      if (value !== null) return value;
    }
    let value = source.get_static_property(name) ?? null;
    // An emptied property has its default, as when it is evaluated.
    if (value === null && source === this) value = this.get_default(name) ?? null;
    if (this.precomputed && known === undefined) this.precomputed[name] = value;
    return value;
  }
  /** The style, where it may give the property. */
  style_of_property(name: string): Style | null {
    return this.is_styleable_property(name) ? this.get_style_if_exists() : null;
  }
  /** The style, where it and not the element gives the property as long as no state does. */
  deciding_style(name: string): Style | null {
    const style = this.style_of_property(name);
    return style && !this.overrides_style(name) ? style : null;
  }
  /** Whether the element has a value of its own that stands above its style's. */
  private overrides_style(name: string): boolean {
    if (!allow_overrides_check(this, name)) return false;
    const stored = stored_property(this.definition_or_self, name) ?? null;
    const value = stored?.[S.type] === 'Empty' ? this.get_default(name) : stored;
    return value != null;
  }

  /**
   * Shared by all instances of the element. It begins with all that can be dynamic; whoever reads
   * another property adds it. In the editor it follows what the author changes.
   */
  get_precomputed(): Precomputed {
    if (is_edit_mode()) return this.precompute();
    this.precomputed ??= this.precompute();
    return this.precomputed;
  }
  private precompute(): Precomputed {
    const style = this.get_style_if_exists();
    const values: Precomputed = Object.create(
      style ? values_of_style(this, style) : defaults_of(this),
    );
    const worked_out = new Set(this.names_set_by_states());
    for (const node of new Set([this, this.definition_or_self])) {
      const is_plain = node === this && !this.E.property_transformer;
      const stored = node.json._raw_child(S.properties) ?? {};
      for (const [key, value] of visible_entries(stored)) {
        const name = expand(key);
        if (is_plain && !(style && this.is_styleable_property(name))) {
          values[name] = is_static(value)
            ? (get_static(value) ?? this.get_default(name) ?? null)
            : NOT_STATIC_PROP;
        } else worked_out.add(name);
      }
    }
    for (const name of worked_out) values[name] = this.get_styleable_static_property(name, true);
    return values;
  }

  static {
    const { prototype } = ElementProperties;
    for (const name of ['own_style', 'own_states', 'names_set_by_states'] as const) {
      prototype[name] = run_cache(name, prototype[name] as () => never);
    }
  }
}

/** By the definition of a type: what a style gives its elements where they store nothing. */
const values_by_style = new WeakMap<Style, WeakMap<ElementDefinition, Precomputed>>();

/** The record behind that of each element which wears the style: a view may hold hundreds of them. */
function values_of_style(element: ElementProperties, style: Style): Precomputed {
  const make = () => {
    const values: Precomputed = Object.create(defaults_of(element));
    for (const name of Object.keys(style.get_precomputed())) {
      if (!element.is_styleable_property(name)) continue;
      const stored = stored_property(style, name);
      values[name] = is_static(stored)
        ? (get_static(stored) ?? style.get_static_property(name) ?? null)
        : NOT_STATIC_PROP;
    }
    return values;
  };
  if (is_edit_mode()) return make();
  const by_definition = get_or_make(values_by_style, style, () => new WeakMap());
  return get_or_make(by_definition, element.E, make);
}

/** By the fields of a type: what its elements have where they store nothing. */
const defaults_by_fields = new WeakMap<object, Precomputed>();

/** The record behind that of each element. Where a definition has its own way, there is none. */
function defaults_of(element: ElementProperties): Precomputed | null {
  if (element.E.default_transformer) return null;
  const known = element.known_defaults();
  if (known) return known;
  const fields = element.field_names();
  if (fields === DETECT_FIELD_NAMES) return null;
  return get_or_make(defaults_by_fields, fields, () => {
    const defaults: Precomputed = Object.create(null);
    for (const name of Object.keys(fields)) defaults[name] = fields[name]?.default ?? null;
    return defaults;
  });
}
