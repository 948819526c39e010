import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { get_input_autobind_thing_field } from './auto_binding';

type Read = (instance: ElementInstance) => AuthorValue;

/** An input that is bound to a field begins with what stands there, any other with its own content. */
export const bound_field_or =
  (own_content: Read): Read =>
  (instance) =>
    is_bound(instance) ? get_input_autobind_thing_field(instance) : own_content(instance);

export const is_bound = (instance: ElementInstance): boolean =>
  instance.run_mode() && !!instance.get_static_property('auto_binding');

export const is_mandatory: Read = (instance) => !!evaluate_property(instance, 'mandatory');

/** For `content_validated`: an input with a value, and one that needs none. */
export const is_filled = (value: AuthorValue, instance: ElementInstance): boolean =>
  !!value || !is_mandatory(instance);
/** The same where 0 and false are values, too. */
export const has_value = (value: AuthorValue, instance: ElementInstance): boolean =>
  value != null || !is_mandatory(instance);

/** Somebody has typed an address, and the geocoder knows none: it would be saved as nothing. */
export const is_unknown_place = (value: AuthorValue, instance: ElementInstance): boolean =>
  value === null &&
  !!instance.state('has_been_changed') &&
  typeof instance.state('value', undefined, true) === 'function';
