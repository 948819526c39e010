/*
 * Defines a web slider whose value is one number or a pair of ends, as the range_type property
 * decides. One test, has_range, answers that question both for the type of the value and for the
 * content it starts with, so the two agree. Where no content is given, the start is taken from the
 * ends of the scale, which are evaluated for the instance at that moment.
 */
import type { ElementInstance } from '@/core/element_instance';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { Dimensions } from '@/core/property_applications/sizes';
import { Opacity } from '@/core/property_applications/surfaces';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { get_auto_binding_field_names, get_disabled_field_name } from './shared/inputs/fields';
import { bound_field_or } from './shared/inputs/starting_content';
import { plain_input } from './shared/plain_element';

const fixed = { no_states: true };
const in_style = { in_style: true };

/** Two ends in place of one value. */
export const has_range = (
  element: Pick<GenericElement, 'get_styleable_static_property'>,
): boolean => element.get_styleable_static_property('range_type') === 'range';

/** Reactive. An emptied field is no end of the scale: what takes its place is not the field's default. */
export const ends_of = (instance: ElementInstance): [lowest: number, highest: number] => [
  evaluate_property(instance, 'min_value') ?? 0,
  evaluate_property(instance, 'max_value') ?? 9,
];

const own_content = bound_field_or((instance) => evaluate_property(instance, 'content'));

/**
 * Accepts a list object, which is unpacked through its all method, or a plain value, which passes
 * unchanged. Null and undefined become an empty list.
 */
const items_of = (value: AuthorValue): AuthorValue[] =>
  (typeof value?.all === 'function' ? value.all() : value) ?? [];

export const SliderInput: ElementDefinition = {
  ...plain_input,
  display: 'Slider Input',
  glyph_id: 'slider',
  list_order: 7,
  supported_platforms: 'web',
  add_an_invisible_div_on_the_top: true,
  only_send_to_client_in_runmode: true,
  field_names: {
    min_value: { default: 0 },
    max_value: { default: 10 },
    step: { default: 1 },
    range_type: { default: 'simple', ...fixed, ...in_style },
    content: {},
    orientation: { default: 'horizontal', ...fixed },
    border_color: { default: '#aaa', ...in_style },
    background_color: { default: '#fff', ...in_style },
    handle_color: { default: '#e6e6e6', ...in_style },
    range_area_color: { default: '#cccccc', ...in_style },
    ...get_disabled_field_name(),
    ...get_auto_binding_field_names(),
  },
  defaults: { width: 200, height: 45 },
  property_applications: [new Dimensions(), new ResponsiveElement(), new Opacity()],

  get_state_value(element, state) {
    if (state !== 'value') return undefined;
    return has_range(element) ? 'number_range' : 'number';
  },
  get_starting_content(instance) {
    const content = own_content(instance);
    // Content of 0 is kept, since only null and undefined fall back. Without content, a slider
    // whose min_value is 3 starts at 3.
    if (!has_range(instance.element)) return content ?? ends_of(instance)[0];
    const ends = items_of(content);
    // No items means the whole scale: with min_value 2 and max_value emptied, the range starts as
    // 2 and 9. A bare number has no length, so it falls back in the same way.
    return ends.length ? ends : ends_of(instance);
  },
};
