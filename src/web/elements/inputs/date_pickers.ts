import { within_dates } from '@/core/core_elements/date_input';
import { get_dateFormat_fmt_string, get_timezone } from '@/core/core_elements/shared/inputs';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { or_throw } from '@/lib';
import { log } from '@/logger';
import { run_once } from '@/u/shared/async/autorun';
import { format_date, mk_date, require_date_library, to_zoned_date } from '@/u/shared/dates';
import * as k_object from '@/u/shared/k_object';
import { follow_element } from '@/web/floating_list';
import { follow_value } from '@/web/inputs';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { type Day, focus_shut, type Hour, make_picker, type Picker } from '@/web/pickers';

/** Seconds that the element's zone may take to load. */
const TIMEOUT = 30;
/** So many years the calendar lists. */
const YEARS = 200;
/** Before this runtime version the calendar had a font of its own. */
const OWN_FONT = 19;

/** Lets the user of a page choose a day, and an hour where there is a field for it. */
export function run_pickers(instance: WebElementInstance, date: JQuery, time?: JQuery): void {
  const setting = (name: string) => instance.get_static_property(name);
  let day: Day | undefined;
  let hour: Hour | undefined;
  let has_chosen = false;
  let stop_following = () => {};

  const write = (zone: string | null) => {
    const at = (parts?: Day, hours: Hour = [0, 0]) =>
      parts &&
      require_date_library()
        .tz([...parts, ...hours], zone ?? 'UTC')
        .toDate();
    const noon = at(day, [12, 0]);
    date.val(noon ? show_day(instance, noon) : '');
    const mask = setting('time_format') === 'ampm' ? 'h:MM TT' : 'H:MM';
    time?.val(format_date(at([2000, 0, 1], hour), hour ? mask : '', null, zone));
    if (!hour) time?.val('');
  };

  /** Called while the picker is still being made, where its field has the focus already. */
  function open(this: Picker): void {
    has_chosen = false;
    instance.state('is_focused', true);
    const [root] = this.$root;
    if (!root) return;
    root.style.fontFamily = getComputedStyle(date[0] as HTMLElement).fontFamily;
    stop_following = follow_element(instance, root);
  }
  function close(this: Picker): void {
    stop_following();
    const { activeElement } = document;
    // Whoever was in the picker goes on from its field.
    if (this.$root[0]?.contains(activeElement)) focus_shut(this.$node[0] as HTMLElement);
    instance.state('is_focused', false);
    if (has_chosen) submit();
    has_chosen = false;
  }

  /** Nothing is sent of a day without its hour. */
  const submit = () =>
    run_once(TIMEOUT, () => {
      if (!day) return null;
      if (time && !hour) return undefined;
      const zone = get_timezone(instance) ?? or_throw().current_timezone();
      const moment = require_date_library().tz([...day, ...(hour ?? [0, 0])], zone);
      return within_dates(instance, moment.toDate());
    }).callback((error, value) => {
      if (error) log(error);
      else if (value !== undefined) instance.message('user_submit', value);
    });

  const choose = (read: () => void) => (items: object) => {
    if (!('select' in items) && !('clear' in items)) return;
    has_chosen = true;
    // From now on the element's own value leaves the fields alone.
    instance.state('has_been_changed', true);
    read();
    run_once(TIMEOUT, () => write(get_timezone(instance)));
  };

  const calendar: Picker = make_picker(date, 'pickadate', {
    ...(setting('start_monday') && { firstDay: 1 }),
    ...(setting('show_month_year_picker') && { selectMonths: true, selectYears: YEARS }),
    onOpen: open,
    onClose: close,
    onSet: choose(() => {
      const chosen = calendar.get('select');
      day = chosen ? [chosen.year, chosen.month, chosen.date] : undefined;
    }),
  });
  const clock: Picker | undefined =
    time &&
    make_picker(time, 'pickatime', {
      interval: setting('time_interval') || 30,
      format: setting('time_format') === 'ampm' ? 'h:i A' : 'H:i',
      onOpen: open,
      onClose: close,
      onSet: choose(() => {
        const chosen = clock?.get('select');
        hour = chosen ? [chosen.hour, chosen.mins] : undefined;
      }),
    });
  const pickers = clock ? [calendar, clock] : [calendar];
  if (or_throw().kestro_version() < OWN_FONT) {
    for (const { $root } of pickers) $root.addClass('datepicker-legacy-font');
  }
  instance.on_destroy(() => {
    stop_following();
    for (const picker of pickers) picker.stop();
  });

  const show = (value: AuthorValue) => {
    const zone = get_timezone(instance);
    const shown = mk_date(value);
    const at = shown && to_zoned_date(shown, zone);
    day = at ? [at.year(), at.month(), at.date()] : undefined;
    hour = at && time ? [at.hours(), at.minutes()] : undefined;
    calendar.set(day ? { select: day } : { clear: null }, { muted: true });
    clock?.set(hour ? { select: hour } : { clear: null }, { muted: true });
    write(zone);
  };

  instance.autorun(() => {
    const day_of = (name: string) => {
      const limit = mk_date(evaluate_property(instance, name));
      const at = limit && to_zoned_date(limit, get_timezone(instance));
      return at ? [at.year(), at.month(), at.date()] : false;
    };
    calendar.set({ min: day_of('min_date'), max: day_of('max_date') }, { muted: true });
  });
  instance.autorun(() => {
    const [min, max] = ['min_hour', 'max_hour'].map((name) =>
      hour_of(evaluate_property(instance, name)),
    );
    clock?.set({ min, max }, { muted: true });
  });
  let last_zone: string | null = or_throw().current_timezone();
  follow_value(instance, {
    is_kept() {
      const zone = get_timezone(instance);
      const is_same = zone === last_zone;
      last_zone = zone;
      return is_same && !!instance.state('has_been_changed');
    },
    write: show,
  });
  // The limits may change after the choice.
  instance.autorun(() => {
    if (!instance.state('has_been_changed') || !day) return;
    const value = instance.state('value');
    const allowed = within_dates(instance, value);
    if (k_object.compare(value, allowed)) return;
    instance.state('value', allowed);
    show(allowed);
  });

  instance.on_message('set_focus', () => {
    if (!date.prop('disabled')) calendar.open();
  });
  instance.on_message('reset_input', (is_for_another) => {
    has_chosen = false;
    if (!is_for_another) return;
    for (const { $node } of pickers.map((picker) => picker.close())) $node.trigger('blur');
  });
}

/** 9.5 is half past nine. At 0 o'clock there is no limit. */
const hour_of = (hours: number | null): Hour | false =>
  hours ? [Math.floor(hours), Math.round((hours % 1) * 60)] : false;

/** Reactive: the date in the format of the element. */
export function show_day(instance: WebElementInstance, date: Date): string {
  const mask = get_dateFormat_fmt_string(instance, evaluate_property(instance, 'date_format'));
  const names = or_throw().get_text('BUILT_IN', 'DATE_FORMAT');
  return format_date(date, mask, names, get_timezone(instance));
}
