/*
 * Defines the search box, an input whose choices are fixed lines, things from a data source or
 * geographic places, as choices_style says. That style steers nearly everything else: the type of
 * the value, the message offered to expressions, and how the default is read. A starting value is
 * first fetched, then passed to the reader for the style, which returns it, converts it to a
 * place, or gives null when it is not among the choices. Validation then looks at the chosen
 * value, the mandatory setting and the text typed.
 */
import type { ElementInstance } from '@/core/element_instance';
import { after_padding, InputPadding, PaddingFields } from '@/core/property_applications/paddings';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { Dimensions } from '@/core/property_applications/sizes';
import { Background, Border, BoxShadow, Opacity } from '@/core/property_applications/surfaces';
import { Font, FontSpacing, PlaceholderColor } from '@/core/property_applications/texts';
import { from_address } from '@/geolocation/k_location';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import * as ktypes from '@/lang/ktypes';
import {
  default_for_inputs,
  get_auto_binding_field_names,
  get_disabled_field_name,
} from './shared/inputs/fields';
import {
  bound_field_or,
  is_bound,
  is_mandatory,
  is_unknown_place,
} from './shared/inputs/starting_content';
import { plain_input } from './shared/plain_element';

const fixed = { no_states: true };
/**
 * The background and the shadow go to the first input only, while border, font and padding go to
 * every input in the element.
 */
const field = 'input:first-of-type';
const fields = 'input';

const style_of = (element: GenericElement): string => element.get_static_property('choices_style');

export const AutocompleteDropdown: ElementDefinition = {
  ...plain_input,
  display: 'Search Box',
  glyph_id: 'search',
  list_order: 5,
  supported_platforms: 'web',
  add_an_invisible_div_on_the_top: true,
  only_send_to_client_in_runmode: true,
  field_names: {
    placeholder: { default: 'Start typing...' },
    choices_style: { default: 'dynamic', ...fixed },
    choices: fixed,
    data_source: fixed,
    field_to_search: fixed,
    no_language: fixed,
    location: { optional: true },
    radius: { optional: true },
    default: { optional: true },
    allow_not_in_list: fixed,
    mandatory: {},
    ac_list_max: { default: 10 },
    ...get_disabled_field_name(),
    ...get_auto_binding_field_names(),
  },
  defaults: { ...default_for_inputs, width: 400, height: 45, use_max_width: true, max_width: 150 },
  property_applications: [
    new Dimensions(),
    new Background(field),
    new Border(fields),
    new BoxShadow(field),
    new Font(fields),
    new FontSpacing(fields, { left_alone: ['line_height'] }),
    new InputPadding(fields),
    new PaddingFields({ selector: fields, ...after_padding }),
    new PlaceholderColor(fields),
    new ResponsiveElement(),
    new Opacity(),
  ],
  properties_for_new: { no_language: true },
  updated_default_sizing: { width: 250, height: 48 },

  _get_static_choices,
  get_states: () => ['typed_content'],
  // Typed content is text under any style, but the type of the value depends on the style. Other
  // states are unknown here and give undefined.
  get_state_value(element, state) {
    if (state === 'typed_content') return 'text';
    return state === 'value' ? type_of_value(element) : undefined;
  },
  add_specific_messages(messages, element) {
    // Only one of the two messages is added, so an expression can ask for a place name or for the
    // typed text, never both on the same box.
    const is_place = style_of(element) === 'geographic_places';
    messages[is_place ? 'get_place_name' : 'get_typed_content'] = {
      description: is_place ? "'s place name" : "'s typed text",
      section: 'States',
      ret_ktype: 'text',
      is_client_state: true,
      // Written as a method because `this` must be the message itself, whose null for text stands
      // in when there is no instance or no text. An empty typed text is not null and is returned
      // as it is.
      fn(instance?: ElementInstance) {
        const text = is_place ? instance?.state('value')?.name : instance?.state('typed_content');
        return text ?? this.ret_ktype_null();
      },
    };
  },
  get_starting_content(instance) {
    const value = starting_choice(instance);
    // The loose comparison catches undefined as well as null; values such as 0 or an empty text
    // still go to the reader.
    if (value == null) return null;
    // Styles without a reader of their own, 'dynamic' among them, are checked against the data
    // source.
    const read = starting_contents.get(style_of(instance.element)) ?? of_data_source;
    return read(value, instance);
  },
  // A chosen value is enough. An empty one passes if the box is neither mandatory nor holding an
  // unknown place, or if free text is allowed and some was typed: a mandatory box with "abc" typed
  // is valid only with allow_not_in_list.
  content_validated: (value, instance) =>
    !!value ||
    (!is_mandatory(instance) && !is_unknown_place(value, instance)) ||
    (!!instance.get_static_property('allow_not_in_list') && !!instance.state('typed_content')),
};

function _get_static_choices(instance: ElementInstance): string[] {
  const choices = instance.get_static_property('choices');
  // One choice for each line, trimmed: "Red\n Blue " gives "Red" and "Blue". A blank line stays as
  // an empty choice, and anything but a text gives no choices.
  return typeof choices === 'string' ? choices.split('\n').map((line) => line.trim()) : [];
}

/** The property whose list the things come from. */
const sources = new Map([
  ['dynamic', 'data_source'],
  ['algolia_search', 'algolia_source'],
]);

function type_of_value(element: GenericElement): string {
  const style = style_of(element);
  if (style === 'geographic_places') return 'geographic_address';
  const source = sources.get(style);
  // A 'static' style has no source and falls through to text, as does a source that has no
  // type_to_find yet.
  return (source && element.property(source).get_static_property('type_to_find')) || 'text';
}

const starting_choice = bound_field_or((instance) => evaluate_property(instance, 'default'));

type Read = (value: AuthorValue, instance: ElementInstance) => AuthorValue;

/**
 * Keeps the value only if the evaluated list contains it, compared as the type of the box; with no
 * list the result is null.
 */
const of_data_source: Read = (value, instance) => {
  const type = ktypes.get(type_of_value(instance.element));
  return evaluate_property(instance, 'data_source')?.contains(value, type) ? value : null;
};

/**
 * Static choices must match exactly after trimming, case included: "red" is refused where the
 * choice is "Red".
 */
const starting_contents = new Map<string, Read>([
  ['static', (value, instance) => (_get_static_choices(instance).includes(value) ? value : null)],
  ['geographic_places', (value, instance) => to_place(with_address(value, instance))],
]);

/** The editor knows no more of an expression than its display. */
function with_address(value: AuthorValue, instance: ElementInstance): AuthorValue {
  // A bound, running or static value is used as it is. Otherwise it is wrapped as an address, so
  // that to_place can treat the display as a place.
  const is_shown = is_bound(instance) || instance.run_mode();
  return is_shown || instance.element.property('default').is_static() ? value : { address: value };
}

/**
 * A value that already displays as a place is kept; any other is tried as an address. If that
 * gives nothing to display either, the box starts empty.
 */
function to_place(value: AuthorValue): AuthorValue {
  const has_text = (place: AuthorValue) =>
    !!ktypes.get('geographic_address').runmode_display(place);
  const place = has_text(value) ? value : from_address(value);
  return has_text(place) ? place : null;
}
