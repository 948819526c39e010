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
import { type Day, type Hour, make_picker, type Picker } from '@/web/pickers';

/** Seconds that the element's zone may take to load. */
const TIMEOUT = 30;
/** So many years the calendar lists. */
const YEARS = 200;
/** Before this runtime version the calendar had a font of its own. */
const OWN_FONT = 19;

/** Lets the user of a page choose a day, and an hour where there is a field for it. */
export class DatePickers {
  private readonly instance: WebElementInstance;
  private readonly date: JQuery;
  private readonly time: JQuery | undefined;
  private readonly calendar: Picker;
  private readonly clock: Picker | undefined;
  private day: Day | undefined;
  private hour: Hour | undefined;
  /** What the element hasn't been told. */
  private has_chosen = false;
  /** Whether that is a day taken away. */
  private has_cleared = false;
  private stop_following = (): void => {};

  constructor(instance: WebElementInstance, date: JQuery, time?: JQuery) {
    this.instance = instance;
    this.date = date;
    this.time = time;
    this.calendar = this.make_calendar();
    this.clock = time && this.make_clock(time);
    if (or_throw().kestro_version() < OWN_FONT) {
      for (const { $root } of this.pickers()) $root.addClass('datepicker-legacy-font');
    }
  }

  /** Until the element goes. */
  run(): void {
    const { instance } = this;
    instance.on_destroy(() => {
      this.stop_following();
      for (const picker of this.pickers()) picker.stop();
    });
    instance.autorun(() => this.limit_days());
    instance.autorun(() => this.limit_hours());
    this.follow_value();
    instance.autorun(() => this.keep_within_limits());
    instance.on_message('set_focus', () => {
      if (!this.date.prop('disabled')) this.first_lacking().open();
    });
    instance.on_message('reset_input', (is_for_another) => {
      this.has_chosen = false;
      if (!is_for_another) return;
      for (const { $node } of this.pickers().map((picker) => picker.close())) $node.trigger('blur');
    });
  }

  private pickers(): Picker[] {
    return this.clock ? [this.calendar, this.clock] : [this.calendar];
  }
  /** A form that wants both would open the calendar again and again for whoever has chosen the day alone. */
  private first_lacking(): Picker {
    return this.clock && this.day && !this.hour ? this.clock : this.calendar;
  }
  private setting(name: string): AuthorValue {
    return this.instance.get_static_property(name);
  }

  private make_calendar(): Picker {
    return make_picker(this.date, 'pickadate', {
      ...(this.setting('start_monday') && { firstDay: 1 }),
      ...(this.setting('show_month_year_picker') && { selectMonths: true, selectYears: YEARS }),
      ...this.coming_and_going(),
      onSet: this.choose(() => {
        const chosen = this.calendar.get('select');
        this.day = chosen ? [chosen.year, chosen.month, chosen.date] : undefined;
        this.has_cleared = !chosen;
      }),
    });
  }
  private make_clock(time: JQuery): Picker {
    return make_picker(time, 'pickatime', {
      interval: this.setting('time_interval') || 30,
      format: this.setting('time_format') === 'ampm' ? 'h:i A' : 'H:i',
      ...this.coming_and_going(),
      onSet: this.choose(() => {
        const chosen = this.clock?.get('select');
        this.hour = chosen ? [chosen.hour, chosen.mins] : undefined;
      }),
    });
  }

  /** The pickers call these as their own methods. */
  private coming_and_going() {
    const pickers = this;
    return {
      onOpen(this: Picker): void {
        pickers.opened(this);
      },
      onClose(this: Picker): void {
        pickers.closed(this);
      },
    };
  }
  private opened({ $root }: Picker): void {
    this.instance.state('is_focused', true);
    const [root] = $root;
    if (!root) return;
    root.style.fontFamily = getComputedStyle(this.date[0] as HTMLElement).fontFamily;
    this.stop_following = follow_element(this.instance, root);
  }
  private closed({ $root, $node }: Picker): void {
    this.stop_following();
    const { activeElement } = document;
    // Whoever was in the picker goes on from its field.
    if ($root[0]?.contains(activeElement)) $node[0]?.focus({ preventScroll: true });
    this.instance.state('is_focused', false);
    if (this.has_chosen) this.submit();
  }

  private choose(read: () => void) {
    return (items: object) => {
      if (!('select' in items) && !('clear' in items)) return;
      this.has_chosen = true;
      // From now on the element's own value leaves the fields alone.
      this.instance.state('has_been_changed', true);
      read();
      run_once(TIMEOUT, () => this.write(get_timezone(this.instance)));
    };
  }
  /** Nothing is sent of a day without its hour, nor of an hour whose day has yet to be chosen. */
  private submit(): void {
    const { day, hour, time, instance } = this;
    if (time && !day !== !hour && !this.has_cleared) return;
    this.has_chosen = false;
    this.has_cleared = false;
    const read = () => {
      if (!day) return null;
      const zone = get_timezone(instance) ?? or_throw().current_timezone();
      const moment = require_date_library().tz([...day, ...(hour ?? [0, 0])], zone);
      return within_dates(instance, moment.toDate());
    };
    const reading = run_once(TIMEOUT, read);
    reading.then(null, log);
    const found = reading.inspect();
    // While the zone loads, whoever reads the element waits for it.
    instance.message('user_submit', found.state === 'fulfilled' ? found.value : read);
  }

  /** Fills the fields with what is chosen. */
  private write(zone: string | null): void {
    const at = (parts?: Day, hours: Hour = [0, 0]) =>
      parts &&
      require_date_library()
        .tz([...parts, ...hours], zone ?? 'UTC')
        .toDate();
    const { day, hour, time } = this;
    const noon = at(day, [12, 0]);
    this.date.val(noon ? show_day(this.instance, noon) : '');
    const mask = this.setting('time_format') === 'ampm' ? 'h:MM TT' : 'H:MM';
    time?.val(hour ? format_date(at([2000, 0, 1], hour), mask, null, zone) : '');
  }
  private show(value: AuthorValue): void {
    const zone = get_timezone(this.instance);
    const shown = mk_date(value);
    const at = shown && to_zoned_date(shown, zone);
    const day: Day | undefined = at ? [at.year(), at.month(), at.date()] : undefined;
    const hour: Hour | undefined = at && this.time ? [at.hours(), at.minutes()] : undefined;
    Object.assign(this, { day, hour });
    this.calendar.set(day ? { select: day } : { clear: null }, { muted: true });
    this.clock?.set(hour ? { select: hour } : { clear: null }, { muted: true });
    this.write(zone);
  }

  private follow_value(): void {
    const { instance } = this;
    let last_zone: string | null = or_throw().current_timezone();
    follow_value(instance, {
      is_kept: () => {
        const zone = get_timezone(instance);
        const is_same = zone === last_zone;
        last_zone = zone;
        return (is_same || this.has_chosen) && !!instance.state('has_been_changed');
      },
      write: (value) => this.show(value),
    });
  }

  private limit_days(): void {
    const day_of = (name: string) => {
      const limit = mk_date(evaluate_property(this.instance, name));
      const at = limit && to_zoned_date(limit, get_timezone(this.instance));
      return at ? [at.year(), at.month(), at.date()] : false;
    };
    this.calendar.set({ min: day_of('min_date'), max: day_of('max_date') }, { muted: true });
  }
  private limit_hours(): void {
    const [min, max] = ['min_hour', 'max_hour'].map((name) =>
      hour_of(evaluate_property(this.instance, name)),
    );
    this.clock?.set({ min, max }, { muted: true });
  }
  /** The limits may change after the choice. */
  private keep_within_limits(): void {
    const { instance } = this;
    if (!instance.state('has_been_changed') || !this.day) return;
    const value = instance.state('value');
    const allowed = within_dates(instance, value);
    if (k_object.compare(value, allowed)) return;
    instance.state('value', allowed);
    this.show(allowed);
  }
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
