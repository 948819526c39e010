import { type ComponentRef, useLayoutEffect, useRef, useState } from 'react';
import type { TextInput } from 'react-native';
import { type InputMask, masks, to_percent } from '@/core/core_elements/shared/input_masks';
import {
  format_input_content,
  get_timezone,
  is_datelike_format,
} from '@/core/core_elements/shared/inputs/content_formats';
import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import * as k_object from '@/u/shared/k_object';
import { useNewField } from '../hooks/new_field';
import { useWatcher } from '../hooks/watchers';

type Format = string | undefined;

/** What the user of a text field has typed last. */
interface Edit {
  text: string;
  /** In the input's content format. */
  value: AuthorValue;
  /** Until he leaves the field. */
  is_open: boolean;
  has_focus: boolean;
  /** Until it has lost the focus: keys that are on their way bring all of its text, and that was for another thing. */
  is_let_go: boolean;
}

/**
 * Lets a text field edit the value of an input. While its user types, the field shows his text, and
 * the input hears of each change; when he leaves it, the input hears that he is done, and the field
 * shows the value. Gives what the field is to be told.
 */
export function useTextEdit(instance: ElementInstance, format: Format) {
  const ref = useRef<ComponentRef<typeof TextInput>>(null);
  const [edit] = useState<Edit>(() => ({
    text: '',
    value: undefined,
    is_open: false,
    has_focus: false,
    is_let_go: false,
  }));
  const [, redraw] = useState({});
  useNewField(instance);

  const timezone = useWatcher(
    () => (is_datelike_format(format) ? get_timezone(instance) : null),
    [instance, format],
  );
  const shown = useWatcher(
    () =>
      stays_in_sight(edit) && stands_for_value(edit, instance)
        ? undefined
        : show_value(instance.state('value'), format, timezone),
    [instance, format, timezone, edit.is_open],
  );

  const leave = () => {
    instance.state('is_focused', false);
    if (!edit.is_open) return;
    edit.is_open = false;
    redraw({});
    // Else somebody has given the input another value since.
    if (holds(instance, edit.value)) instance.message('user_submit', edit.value);
  };
  useLayoutEffect(() => {
    const focus = instance.on_message('set_focus', () => ref.current?.focus());
    // Whoever types on would write into a thing that he didn't choose.
    const let_go = instance.on_message('reset_input', (is_for_another) => {
      if (!is_for_another) return;
      edit.is_let_go = edit.has_focus;
      ref.current?.blur();
    });
    // The field may go while somebody types, and the instance may go before it.
    instance.on_destroy(leave);
    return () => {
      instance.off_message('set_focus', focus);
      instance.off_message('reset_input', let_go);
      leave();
    };
  }, []);

  return {
    ref,
    // A value that is still looked up shows as it was typed.
    value: shown ?? edit.text,
    onChangeText(text: string) {
      if (edit.is_let_go) return;
      const value = read_text(text, format, { instance, timezone });
      Object.assign(edit, { text, value, is_open: true });
      redraw({});
      instance.message('user_change', value);
      // The phone fills in several fields at once, of which it enters one.
      if (!edit.has_focus) leave();
    },
    onFocus() {
      Object.assign(edit, { has_focus: true, is_let_go: false });
      instance.state('is_focused', true);
    },
    onBlur() {
      Object.assign(edit, { has_focus: false, is_let_go: false });
      leave();
    },
    onEndEditing: leave,
  };
}

/** A mistyped date, too: there is no value by which its user could see what to correct. */
const stays_in_sight = ({ is_open, value }: Edit): boolean =>
  is_open || (value instanceof Date && Number.isNaN(value.getTime()));

/** A value that is computed counts as the function that computes it. */
const holds = (instance: ElementInstance, value: AuthorValue): boolean =>
  k_object.compare(instance.state('value', undefined, true), value ?? null);

/** Somebody who has typed "12." may go on with "12.5", also when the input has become 12 by itself. */
const stands_for_value = ({ value }: Edit, instance: ElementInstance): boolean =>
  holds(instance, value) || k_object.compare(instance.state('value'), value);

const mask_of = (format: Format): InputMask | undefined =>
  k_object.own<InputMask>(masks, format ?? '');

interface Place {
  instance: ElementInstance;
  timezone: string | null | undefined;
}

const read_text = (text: string, format: Format, { instance, timezone }: Place): AuthorValue => {
  const mask = mask_of(format);
  if (mask) return mask.parse_val(text, { timezone });
  // Keyboards add a blank behind an address that they suggest.
  return format_input_content(instance, format === 'email' ? text.trim() : text);
};

/** The value as its user would type it. */
function show_value(value: AuthorValue, format: Format, timezone?: string | null): string {
  if (value == null) return '';
  if (typeof value === 'string') return value;
  if (typeof value === 'number') {
    if (format === 'int_number') return String(Math.round(value));
    return or_throw()
      .locale()
      .format_decimal(format === 'percentage' ? to_percent(value) : value);
  }
  if (typeof value === 'object' && 'address' in value) return value.address ?? '';
  if (is_datelike_format(format)) return mask_of(format)?.format_val(value, { timezone }) ?? '';
  return typeof value === 'object' ? '' : String(value);
}
