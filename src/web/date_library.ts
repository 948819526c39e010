import type { Moment, MomentInput, MomentTimezone, MomentZone } from 'moment-timezone';
import moment from 'moment-timezone/moment-timezone';
import { DAY_MS, MINUTE_MS } from '@/constants/time';

/*
 * What web pages get for "moment-timezone": the library without its table of all time zones, which would
 * be a tenth of what a page loads. Browsers know the zones themselves, and newer rules sooner.
 */

const library = moment.tz as MomentTimezone & {
  Zone: new () => MomentZone;
  _zones: Record<string, MomentZone>;
};

/** Shows an instant as "1/1/2024, GMT+05:30", in the year 1880 with seconds. */
const OFFSET = /GMT(?:(?<sign>[+-])(?<hours>\d+):(?<minutes>\d+)(?::(?<seconds>\d+))?)?$/;

/** Of the names without a country, browsers also take some that mean several zones: "IST". */
const NAMES = /^(?!(?!CET|EET|EST|GMT|HST|MET|MST|PRC|ROC|ROK|UCT|UTC|WET)...$)[a-z]/i;

class BrowserZone extends library.Zone {
  private readonly offsets_shown: Intl.DateTimeFormat;

  constructor(name: string) {
    super();
    this.offsets_shown = new Intl.DateTimeFormat('en', {
      timeZone: name,
      timeZoneName: 'longOffset',
    });
    this.name = name;
  }

  /** In minutes behind universal time. */
  override utcOffset(at: number | Moment): number {
    const date = new Date(+at);
    // The library asks also for what is no date.
    if (Number.isNaN(date.getTime())) return 0;
    const shown = OFFSET.exec(this.offsets_shown.format(date))?.groups;
    if (!shown?.sign) return 0;
    const { sign, hours, minutes, seconds = 0 } = shown;
    const size = Number(hours) * 60 + Number(minutes) + Number(seconds) / 60;
    return sign === '-' ? size : -size;
  }

  /**
   * The offset when clocks of the zone show a time. One that they show twice is the first, and one that
   * they skip is read by the clock as it was before.
   */
  override parse(clock: number | Moment): number {
    const before = this.utcOffset(+clock - DAY_MS);
    const after = this.utcOffset(+clock + DAY_MS);
    const shows = (offset: number) => this.utcOffset(+clock + offset * MINUTE_MS) === offset;
    return shows(before) || !shows(after) ? before : after;
  }
}

function zone(name: string): MomentZone | null {
  const known = library.zone(name);
  if (known || !NAMES.test(name)) return known;
  try {
    const made = new BrowserZone(name);
    library._zones[name.toLowerCase().replaceAll('/', '_')] = made;
    return made;
  } catch {
    // Browsers refuse a name that no zone has.
    return null;
  }
}

/** As the library's own. Whatever is to be seen in a zone names it last. */
const in_zone = (...call: [date: MomentInput, zone: string]) => {
  zone(call.at(-1) as string);
  return library(...call);
};

const guess = () => new Intl.DateTimeFormat().resolvedOptions().timeZone;

Object.assign(moment, { tz: Object.assign(in_zone, library, { zone, guess }) });

export default moment;
