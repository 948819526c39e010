/*
 * Reads a conditional state: its condition, and the properties it replaces, as expressions that
 * have the state as their parent. What it is asked about type, layout or style goes to whatever
 * holds it. The static block puts one forwarder on the prototype for each listed name, and each
 * forwarder calls context_element() anew. StyleState overrides just that method and so turns all
 * the forwarders towards a style.
 */
import { state_find_expressions } from '@/core/core_elements/core_elements_utilities/element_helpers';
import type { AuthorValue, JSONNode } from '@/lang/contracts/values';
import type { Expression } from '@/lang/expressions/Expression';
import { holder } from '@/lang/holder';
import {
  AppNode,
  type EnhancedArray,
  enhance_array,
  from_raw_array,
  type NodeFilter,
  new_element,
  new_expression,
  to_raw,
} from '@/lang/nodes';
import * as logger from '@/logger';
import { cache_methods, run_cache } from '@/u/shared/cached';
import type { GenericElement } from './GenericElement';

/** What a state answers as the element does that has it; false where that one has no answer. */
const answered_by_element = [
  'only_fixed_or_fit_height',
  'only_fixed_or_fit_width',
  'only_fixed_or_fill_height',
  'only_fixed_or_fill_width',
  'no_height',
  'no_width',
  'standard_container_layout',
  'use_mobile_properties',
  'use_web_properties',
  'no_margins',
  'get_containing_element',
  'container_layout',
  'added_to_container',
  'force_fixed',
  'not_resizable',
  'uses_css_responsive',
  'has_fixed_aspect_ratio',
  'is_fixed_dimension',
  'can_be_variable_width',
  'not_max_adjustable',
  'type',
  'is_style',
  'get_style_if_exists',
  'element_version',
  'get_type_display',
] as const;

/**
 * Derived from the list of names, so a name added there extends the type and the installed
 * forwarders together.
 */
type Answers = Pick<GenericElement, (typeof answered_by_element)[number]>;

/**
 * The cast tells the compiler of methods that AppNode lacks; they exist only once the static block
 * of State has run.
 */
const AnsweringNode = AppNode as unknown as Omit<typeof AppNode, 'prototype'> &
  (new (
    json: JSONNode,
  ) => AppNode & Answers);

/** One conditional state: while its condition is true, its properties replace the element's. */
export class State extends AnsweringNode {
  static override lang_constructor = 'State';

  property(name: string): Expression {
    return new_expression(this.json.child('properties').child(name), this);
  }
  properties(): EnhancedArray<Expression> {
    const properties = this.json.child('properties').children();
    return enhance_array(properties.map((json) => new_expression(json, this)));
  }
  property_names(): string[] {
    return this.json.child('properties').child_names();
  }
  condition(): Expression {
    return new_expression(this.json.child('condition'), this);
  }
  /** Under which an instance keeps the watcher of the condition. */
  condition_key(): string {
    return `state:${this.toUniqueString()}`;
  }
  get_name(): string | null {
    return this.json.text('name');
  }
  get_static_property(name: string): AuthorValue {
    return this.property(name).get_static();
  }
  get_styleable_static_property(name: string): AuthorValue {
    return this.get_static_property(name);
  }
  rel_path(): string {
    return `states.${this.json.name()}`;
  }
  find_expressions(filter?: NodeFilter): EnhancedArray<Expression> {
    // The search works on raw nodes, so the state is unwrapped for it and the results are wrapped
    // again.
    return from_raw_array(this.json, new_expression, state_find_expressions(to_raw(this), filter));
  }
  override get_changelog_type(): string {
    return 'Element';
  }
  /** The element, or the style, that has this state. */
  context_element(): AuthorValue {
    return new_element(holder(this.json));
  }
  override root(): AuthorValue {
    // Null for a state of a style, since a style has no root.
    return this.context_element().root();
  }
  get_injected_ktype(): AuthorValue {
    const element = this.context_element();
    // Definitions need not have this method; without it the answer is undefined.
    return element.E_object().get_injected_ktype?.(element);
  }
  get_injected_display(): AuthorValue {
    return this.context_element().E_object().get_injected_display?.();
  }
  is_mobile(): boolean {
    return this.context_element().is_mobile?.() ?? false;
  }
  is_mobile_view(): boolean {
    logger.info('Used deprecated is_mobile_view function on State');
    return this.is_mobile();
  }

  static {
    cache_methods(State, run_cache, ['property_names', 'condition', 'condition_key']);
    for (const name of answered_by_element) {
      // A plain function, not an arrow, because `this` must be the state that the call is made on.
      const value = function (this: State, ...args: unknown[]) {
        const element: AuthorValue = this.context_element();
        // The test is for the member, not for its answer: a null, as from a style's
        // get_style_if_exists(), is passed on as null, and false comes only where the member is
        // missing.
        return element[name] ? element[name](...args) : false;
      };
      // Stays out of enumeration, as class methods do, and can still be overridden or replaced.
      Object.defineProperty(State.prototype, name, { value, configurable: true, writable: true });
    }
  }
}
