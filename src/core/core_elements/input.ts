/*
 * Defines an input for typed text and decides what it begins with and what it accepts. Most of
 * this turns on the static `content_format`, which selects a mask or else one of the `tests`, and
 * with it the type of the value. `get_starting_content` takes a bound field, the author's content
 * or a remembered login address, and `content_validated` judges a value by mask, test and range.
 * The constants below the definition are read only when its methods run, after the module has
 * loaded, so they may stand after it.
 */
import { get_remember_email_key } from '@/client/login_utilities';
import type { ElementInstance } from '@/core/element_instance';
import { after_padding, InputPadding, PaddingFields } from '@/core/property_applications/paddings';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { Dimensions } from '@/core/property_applications/sizes';
import { Background, Border, BoxShadow, Opacity } from '@/core/property_applications/surfaces';
import { Font, FontSpacing, PlaceholderColor } from '@/core/property_applications/texts';
import { custom_tz_field_names } from '@/core/timezone_fields';
import { from_address } from '@/geolocation/k_location';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import type { Action } from '@/lang/workflow/Action';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { or_throw } from '@/lib';
import { is_appname_valid } from '@/shared/domain_utilities';
import { local_storage_get } from '@/u/client_storage';
import { mk_date } from '@/u/shared/dates';
import { own } from '@/u/shared/k_object';
import { is_email } from '@/u/shared/k_string';
import { type InputMask, masks } from './shared/input_masks';
import { get_input_autobind_thing_field } from './shared/inputs/auto_binding';
import { format_input_content } from './shared/inputs/content_formats';
import { additional_field_names_for_text_inputs, default_for_inputs } from './shared/inputs/fields';
import { is_pw_valid } from './shared/inputs/password_policy';
import { is_bound, is_mandatory, is_unknown_place } from './shared/inputs/starting_content';
import { plain_input } from './shared/plain_element';
import { state_message } from './shared/state_message';

const fixed = { no_states: true };

/**
 * Accepts an element as well as an instance, because `get_state_value` has only the element at
 * hand.
 */
const format_of = (owner: Pick<ElementInstance, 'get_static_property'>): string =>
  owner.get_static_property('content_format');
const mask_of = (format: string): InputMask | undefined => own<InputMask>(masks, format);

/**
 * A format is secure only by being listed here, so a new one that holds secrets has to be added by
 * hand.
 */
const secure_formats = [
  'password',
  'us_ssn',
  'bank_routing_number',
  'credit_card_number',
  'credit_card_cvc',
  'credit_card_exp_month',
  'credit_card_exp_year',
];

export const Input: ElementDefinition = {
  ...plain_input,
  glyph_id: 'text_input',
  list_order: 1,
  supported_platforms: 'both',
  only_send_to_client_in_runmode: true,
  field_names: {
    placeholder: { default: 'Type here...' },
    content: {},
    content_format: { default: 'text', ...fixed },
    // How the formatter of a web page writes, up to the next blank line.
    currency_symbol: { default: '$' },
    show_thousands: fixed,
    always_show_decimals: fixed,
    decimal_place: fixed,

    have_a_numerical_range: fixed,
    min_range_value: {},
    max_range_value: {},
    check_password_policy: fixed,
    ...additional_field_names_for_text_inputs,
    ...custom_tz_field_names,
  },
  defaults: { ...default_for_inputs, width: 250, height: 45, use_max_width: true, max_width: 150 },
  property_applications: [
    new Dimensions(),
    new Background(),
    new Border(),
    new BoxShadow(),
    new Font(),
    new FontSpacing(null, { left_alone: ['line_height'] }),
    new InputPadding(),
    new PaddingFields(after_padding),
    new PlaceholderColor(),
    new ResponsiveElement(),
    new Opacity(),
  ],
  properties_for_mobile: { min_width_css: '0px', min_height_css: '44px' },
  updated_default_sizing: { height: 48 },

  get_state_value(element, state) {
    const format = format_of(element);
    if (state === 'pw_strength' && format === 'password') return 'number';
    if (state !== 'value') return undefined;
    // The mask decides first, so a percentage is a number. Without a mask only an address has a
    // type of its own, and a password is text.
    return mask_of(format)?.ktype ?? (format === 'geographic_address' ? format : 'text');
  },
  add_specific_messages(messages, element) {
    if (format_of(element) !== 'password') return;
    messages.get_pw_strength = state_message(
      "'s password strength",
      'number',
      function (instance?: ElementInstance) {
        // This has to be a `function`, as an arrow would not receive the `this` that supplies the
        // typed null. A strength of 0 is kept, because `??` replaces only null and undefined.
        return instance?.state('pw_strength') ?? this.ret_ktype_null();
      },
    );
  },
  is_secure: (instance) => secure_formats.includes(format_of(instance)),

  get_starting_content(instance) {
    // A bound input begins with the field of its thing, and neither `content` nor a remembered
    // address is considered.
    if (is_bound(instance)) {
      return looked_up(format_input_content(instance, get_input_autobind_thing_field(instance)));
    }
    const content = instance.run_mode()
      ? looked_up(format_input_content(instance, evaluate_property(instance, 'content')))
      : content_for_editor(instance);
    // The second `content` keeps the kind of emptiness: a number input that begins with 0 finds no
    // remembered address and still returns 0, not undefined.
    return content || remembered_email(instance) || content;
  },
  content_validated(value, instance) {
    const is_empty = value == null || (typeof value === 'string' && !value.trim());
    // The empty value is passed on as it is, because null and '' differ for an address: a place
    // looked up as null is invalid even in an optional input, while '' is valid.
    if (is_empty) return !is_mandatory(instance) && !is_unknown_place(value, instance);
    const format = format_of(instance);
    const mask = mask_of(format);
    // A mask takes the place of `tests`, so an entry there would not run for a format that has a
    // mask. With neither, whatever is not empty passes.
    return mask
      ? is_valid_in(mask, value, instance)
      : (own(tests, format)?.(value, instance) ?? true);
  },
};

const looked_up = (value: AuthorValue): AuthorValue =>
  typeof value === 'function' ? value() : value;

function content_for_editor(instance: ElementInstance): AuthorValue {
  // In the editor there is no thing to read from, so a bound input shows nothing.
  if (instance.get_static_property('auto_binding')) return '';
  const content = evaluate_property(instance, 'content');
  const is_dynamic = !instance.element.property('content').is_static();
  const is_address = format_of(instance) === 'geographic_address';
  // A dynamic address is wrapped to have the shape of a place, with the evaluated content as its
  // `address`; a static one stays as it is.
  return is_address && is_dynamic ? { address: content } : content;
}

/** Of somebody who logs in by this input, if he wanted to be remembered. */
function remembered_email(instance: ElementInstance): string | undefined {
  if (!instance.run_mode() || format_of(instance) !== 'email') return undefined;
  // The stored address is of use only to somebody who still has to log in, so storage is not even
  // read for others.
  if (or_throw().current_user().is_logged_in()) return undefined;
  const remembered = local_storage_get(get_remember_email_key()) as { email?: string } | null;
  if (!remembered?.email) return undefined;
  const logs_in = instance.element
    .get_visible_workflows()
    .some((event: GenericEvent) => reads_for_login(event, instance.element_id()));
  return logs_in ? remembered.email : undefined;
}

function reads_for_login(event: GenericEvent, element_id: string): boolean {
  // Only the first `LogIn` action of a workflow counts. If that one reads another input and a
  // second one reads this, the answer is no.
  const login = event.actions().find((action: Action) => action.type() === 'LogIn');
  return !!login?.find_my_expressions(`GetElement.element_id=${element_id}`).length;
}

type Test = (value: AuthorValue, instance: ElementInstance) => boolean;

const tests: Record<string, Test> = {
  email: is_email,
  geographic_address: (value) => !!from_address(value),
  password: (value, instance) =>
    !instance.get_static_property('check_password_policy') || is_pw_valid(value),
  // Judged in lower case, so 'My-App' is checked as 'my-app' and passes.
  appname_validate: (value) => is_appname_valid(String(value).toLowerCase()),
};

function is_valid_in(mask: InputMask, value: AuthorValue, instance: ElementInstance): boolean {
  // Only strings have a spelling to check: as a whole number '12.0' fails here, while the number
  // 12 goes straight on to the range.
  if (typeof value === 'string' && !mask.is_valid_text(value)) return false;
  if (mask.ktype === 'date') return mk_date(value) !== null;
  if (mask.ktype !== 'number') return true;
  // The range applies to the parsed value, not to the typed digits: a percentage typed as '50'
  // fits a range from 0 to 1, and the number 1.5 does not.
  const number = typeof value === 'number' ? value : mask.parse_val(String(value));
  return number !== null && is_in_range(number, instance);
}

/** A range whose ends are the wrong way round is none. */
function is_in_range(number: number, instance: ElementInstance): boolean {
  if (!instance.get_static_property('have_a_numerical_range')) return true;
  // A missing end leaves that side open, and an end of 0 still counts. Both ends belong to the
  // range. With 10 as lowest and 1 as highest, 1 < 10 holds and 99 passes.
  const lowest = evaluate_property(instance, 'min_range_value') ?? Number.NEGATIVE_INFINITY;
  const highest = evaluate_property(instance, 'max_range_value') ?? Number.POSITIVE_INFINITY;
  return highest < lowest || (lowest <= number && number <= highest);
}
