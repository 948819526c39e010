/*
 * Decides where each property of a placed reusable element is read from. lookups_in binds a
 * definition and returns three transformers, for expressions, static values and defaults, each of
 * which takes the element and its own lookup and returns a function of the property name. Names in
 * ON_ELEMENT go to that own lookup, with exceptions for size and for the offline banner; other
 * names go through source_of. The three must agree on this split, or a value and its default would
 * come from different places.
 */
import { ON_ELEMENT } from '@/constants/groups';
import { OFFLINE_BANNER_NAME } from '@/constants/mobile';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { CustomDefinition } from '@/lang/elements/CustomDefinition';
import type { ElementProperties } from '@/lang/elements/ElementProperties';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { allow_overrides_check } from '@/lang/evaluation/allow_overrides_check';
import { is_static } from '@/lang/expressions/static_values';
import { EmptyJSON } from '@/lang/json';
import { new_expression } from '@/lang/nodes';
import { is_record } from '@/u/shared/k_object';

type LookUps = Pick<
  ElementDefinition,
  'property_transformer' | 'get_static_property_transformer' | 'default_transformer'
>;

/** The element that tells its users that they are offline. */
export const is_offline_banner = (element: ElementProperties): boolean =>
  !!(element as GenericElement).default_name()?.includes(OFFLINE_BANNER_NAME);

/** It is hidden unless an expression, a condition or a workflow shows it, whatever else is stored. */
const is_hidden_banner = (element: ElementProperties, name: string): boolean =>
  name === 'is_visible' && is_offline_banner(element);

/**
 * Where a placed element finds its properties: place, size, visibility and parameters on itself, all
 * else in its definition or in the style of that.
 */
export function lookups_in(definition: CustomDefinition): LookUps {
  // The style answers only for styleable properties and only if the definition has one. The
  // definition still wins where overrides are allowed and it stores a value; the test is against
  // null, so a stored false or 0 counts as a value.
  const source_of = (element: ElementProperties, name: string) => {
    const style = element.is_styleable_property(name) ? definition.get_style_if_exists() : null;
    if (!style) return definition;
    const may_override = allow_overrides_check(element, name);
    return may_override && definition.property(name).raw() != null ? definition : style;
  };
  // An element that can't be resized takes its width and height from the definition, even if it
  // stores sizes itself.
  const has_size_of_definition = (element: ElementProperties, name: string): boolean =>
    (name === 'width' || name === 'height') && (element as GenericElement).not_resizable();

  return {
    property_transformer: (element, own) => (name) => {
      if (!ON_ELEMENT.includes(name)) return source_of(element, name).property(name);
      if (has_size_of_definition(element, name)) return definition.property(name);
      const property = own(name);
      // Only a static value is replaced by an empty expression. A dynamic one stays, so the banner
      // can still appear through it.
      return is_hidden_banner(element, name) && is_static(property.json._raw())
        ? new_expression(EmptyJSON(element.json, null, name), element)
        : property;
    },
    get_static_property_transformer: (element, own) => (name) => {
      if (!ON_ELEMENT.includes(name)) return source_of(element, name).get_static_property(name);
      if (has_size_of_definition(element, name)) return definition.get_static_property(name);
      const value = own(name);
      // A record is a dynamic expression and is passed on; a plain value, even true, becomes
      // false.
      if (is_hidden_banner(element, name)) return is_record(value) ? value : false;
      const is_size = name === 'width' || name === 'height';
      // A resizable element without a size of its own falls back to the definition's. A stored 0
      // is kept, because ?? replaces only null and undefined.
      return is_size ? (value ?? definition.get_static_property(name)) : value;
    },
    default_transformer: (element, own) => (name) => {
      if (!ON_ELEMENT.includes(name)) return source_of(element, name).get_default(name);
      return is_hidden_banner(element, name) ? false : own(name);
    },
  };
}
