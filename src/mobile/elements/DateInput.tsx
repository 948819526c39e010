/*
 * Shows a date or a time as text and opens the platform's picker on a tap. The value is kept in
 * the state of the instance: watchers turn it into text, and `Picker` sends a confirmed choice
 * back as `user_submit`, once `get_answer` has rounded it and held it to the limits. Text and
 * rounding both take their zone from `get_zone`, so they agree on where a day begins. `Picker` is
 * mounted only while it is open, and the input counts as focused for just that time.
 */
import { useCallback, useLayoutEffect, useState } from 'react';
import { Text } from 'react-native';
import { parse_icon } from '@/constants/icon_sets';
import { get_dateFormat_fmt_string } from '@/core/core_elements/shared/inputs/content_formats';
import { input_label } from '@/core/core_elements/shared/inputs/input_label';
import type { ElementInstance } from '@/core/element_instance';
import { get_custom_tz } from '@/core/timezone_fields';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { or_throw } from '@/lib';
import {
  opacity_style,
  padding_style,
  shadow_style,
  useFontSpacingStyle,
  useFontWithPlaceholderStyle,
} from '@/native/style_hooks';
import { DatePicker } from '@/platform/date_picker';
import { format_date, mk_date, to_zoned_date } from '@/u/shared/dates';
import { handleColor } from '../handleColor';
import { useNewField } from '../hooks/new_field';
import { useProperties, useWatcher } from '../hooks/watchers';
import type { NativeComponent } from '../nativeComponentRegistry';
import { background_style } from '../styles/backgrounds';
import { border_style } from '../styles/borders';
import { ElementView, element_look } from '../styles/element_look';
import { draw_icon, icon_look } from '../styles/icons';
import { placement_style } from '../styles/layoutHooks';
import type { Style } from '../styles/rules';

const row: Style = { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' };
/**
 * Comes after the font in the styles of the text, so that its undefined line height replaces the
 * font's.
 */
const one_line: Style = { lineHeight: undefined, flex: 1 };

const look = element_look(
  padding_style,
  placement_style,
  background_style,
  opacity_style,
  { get: () => row },
  border_style,
  shadow_style,
);

const get_zone = (instance: ElementInstance) =>
  get_custom_tz({
    static_eval: (field) => instance.get_static_property(field),
    dynamic_eval: (field) => evaluate_property(instance, field),
    invalid_tz_fallback: 'America/New_York',
    not_overridden: true,
  });
/**
 * Every input type but `date` is handled as a time, which settles the mask, the picker and the
 * rounding alike.
 */
const get_mode = (instance: ElementInstance) =>
  evaluate_property(instance, 'input_type') === 'date' ? 'date' : 'time';
const get_date = (instance: ElementInstance) => mk_date(instance.state('value'));

/** Nothing while the input has no date. */
function show_date(instance: ElementInstance): string {
  // Functions, so that only the property of the mode at hand is evaluated: a time input never asks
  // for `date_format`.
  const get_mask = {
    date: () => get_dateFormat_fmt_string(instance, evaluate_property(instance, 'date_format')),
    time: () => (evaluate_property(instance, 'clock_type') === 'twentyfour' ? 'H:MM' : 'h:MM'),
  };
  const names = or_throw().get_text('BUILT_IN', 'DATE_FORMAT');
  return format_date(get_date(instance), get_mask[get_mode(instance)](), names, get_zone(instance));
}

export const DateInputElement: NativeComponent = ({ instance }) => {
  const [style, placement, icon_text, disabled, placeholder] = useProperties(instance, [
    'picker_style',
    'icon_placement',
    'icon',
    'disabled',
    'placeholder',
  ]);
  useNewField(instance);
  const text = useWatcher(() => show_date(instance), [instance]);
  const label = useWatcher(() => input_label(instance), [instance]);
  // Depends on whether there is a text, not on which. Going from one date to another keeps the
  // callback; setting the first date or clearing it makes a new one.
  const shows_placeholder = useCallback(() => !text, [!text]);
  const font = useFontWithPlaceholderStyle(instance, shows_placeholder);
  const spacing = useFontSpacingStyle(instance);

  // The picker stays with the instance for which it opened.
  const [opened, open] = useState<ElementInstance>();
  const answer_tap = useCallback(() => open(instance), [instance]);

  // In any other style the icon isn't even parsed, and its placement has no effect.
  const parsed = style === 'label_and_icon' ? parse_icon(icon_text) : undefined;
  const icon = parsed && draw_icon(instance, parsed);
  return (
    <ElementView
      instance={instance}
      look={look}
      gestureCallback={disabled ? undefined : answer_tap}
      gestureType="tap"
      accessible
      role="button"
      aria-label={[label, text].filter(Boolean).join(', ') || undefined}
      aria-disabled={!!disabled}
    >
      {placement === 'left' && icon}
      <Text numberOfLines={1} style={[font, spacing, one_line]} testID={instance.toUniqueString()}>
        {text || placeholder}
      </Text>
      {placement === 'right' && icon}
      {opened === instance && <Picker instance={instance} close={() => open(undefined)} />}
    </ElementView>
  );
};
DateInputElement.looks = [look, icon_look];

const get_settings = (instance: ElementInstance) => {
  // A missing limit becomes `undefined`, and `within` then leaves that side open.
  const bound = (name: string) => mk_date(evaluate_property(instance, name)) ?? undefined;
  return {
    mode: get_mode(instance),
    timezone: get_zone(instance) ?? undefined,
    minimum: bound('min_date'),
    maximum: bound('max_date'),
    color: handleColor(evaluate_property(instance, 'accent_color')),
    disabled: !!evaluate_property(instance, 'disabled'),
  } as const;
};

function Picker({ instance, close }: { instance: ElementInstance; close(): void }) {
  const settings = useWatcher(() => get_settings(instance), [instance]);
  const date = useWatcher(() => get_date(instance), [instance]);
  // The cleanup runs when the picker closes, when the input goes and when the instance changes, so
  // the focus isn't left set. `close` can stay out of the dependencies, as an older one does the
  // same: it clears the state that opened the picker.
  useLayoutEffect(() => {
    instance.state('is_focused', true);
    // The date would go to a thing that its user didn't choose.
    const let_go = instance.on_message('reset_input', (is_for_another) => {
      // A reset without this flag leaves the picker open.
      if (is_for_another) close();
    });
    return () => {
      instance.off_message('reset_input', let_go);
      instance.state('is_focused', false);
    };
  }, [instance]);
  // Stands below the hooks, which have to run in the same order on every drawing.
  if (!settings) return null;
  const confirm = (chosen: Date) => {
    // `date` is still the value from before this choice. From it `get_answer` learns whether there
    // is a time to keep.
    instance.message('user_submit', get_answer(chosen, date, settings));
    close();
  };
  // Without a date the picker starts at the present moment. That is for the picker alone:
  // `get_answer` still gets the missing date, and so rounds to a day.
  return (
    <DatePicker {...settings} date={date ?? new Date()} onCancel={close} onConfirm={confirm} />
  );
}

type Settings = ReturnType<typeof get_settings>;

/**
 * A day is its midnight, and in bounds with any part of it. A date that had a time keeps it. Pickers of
 * a time show no seconds, and leave those of the moment at which they opened.
 */
function get_answer(chosen: Date, last: Date | null | undefined, settings: Settings): Date {
  const { mode, timezone, minimum, maximum } = settings;
  const start = (unit: 'day' | 'minute', date: Date) => to_zoned_date(date, timezone).startOf(unit);
  // 14:20:57 becomes 14:20:00 before the limits apply, and these are compared as whole moments,
  // with their day.
  if (mode === 'time') return within(start('minute', chosen).toDate(), minimum, maximum);
  const midnight = (date: Date) => start('day', date);
  // A last date that isn't midnight in the zone counts as having a time. In Paris in winter 08:30
  // UTC is 09:30, so the next choice is kept to the minute; 23:00 UTC is midnight, so the next
  // choice is rounded to its day.
  const has_time = last && midnight(last).valueOf() !== last.getTime();
  if (has_time) return within(chosen, minimum, maximum);
  const day = midnight(chosen).toDate();
  // Days are compared here, not moments. With a minimum of 18:00 on the 5th, the 5th stays at its
  // midnight, while the 4th gives the minimum itself. The maximum needs no such step, since the
  // midnight of its own day can't lie after it.
  return minimum && day < midnight(minimum).toDate() ? minimum : within(day, undefined, maximum);
}

/**
 * Both limits are inclusive. The minimum is tested first, so should it lie after the maximum, a
 * date before it still becomes the minimum.
 */
function within(date: Date, minimum: Date | undefined, maximum: Date | undefined): Date {
  if (minimum && date < minimum) return minimum;
  return maximum && date > maximum ? maximum : date;
}
