/*
 * Draws a text input by choosing keyboard, autofill and correction settings for its content format
 * and leaving the rest to GenericInputElement.
 */
import type { TextInputProps } from 'react-native';
import * as k_object from '@/u/shared/k_object';
import type { NativeComponent } from '../nativeComponentRegistry';
import { GenericInputElement, input_looks } from './GenericInput';

/** By content format. */
const keyboards: Record<string, TextInputProps> = {
  us_phone: { inputMode: 'tel', autoComplete: 'tel' },
  int_number: { inputMode: 'numeric' },
  numerical_ref: { inputMode: 'decimal' },
  float_number: { inputMode: 'decimal' },
  email: { inputMode: 'email', autoComplete: 'email', autoCorrect: false, autoCapitalize: 'none' },
  password: { autoComplete: 'new-password', autoCorrect: false, autoCapitalize: 'none' },
};

export const InputElement: NativeComponent = ({ instance }) => {
  // Read once per draw as a static property, without a watcher, so a change of it wouldn't by
  // itself cause a new draw.
  const format = instance.get_static_property('content_format') ?? '';
  return (
    <GenericInputElement
      instance={instance}
      contentFormat={format}
      {...k_object.own(keyboards, format)}
    />
  );
};
// The looks are those of the generic input, which does the actual drawing.
InputElement.looks = input_looks;
