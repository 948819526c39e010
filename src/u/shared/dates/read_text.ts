import { in_latin_signs } from '@/u/shared/latin_signs';

/** What a date text says. */
export interface DateText {
  /** Year, month counted from 0, day, hours, minutes, seconds, milliseconds. */
  fields: number[];
  /** Minutes east of Greenwich, when the text names an offset of its own. */
  offset?: number;
}

const months = [
  'january',
  'february',
  'march',
  'april',
  'may',
  'june',
  'july',
  'august',
  'september',
  'october',
  'november',
  'december',
];

/**
 * The ways to write a day. What separates three numbers tells their order, whatever the numbers
 * are: a reader that guessed by size would take 4/12 and 13/12 for different months.
 */
const days = [
  /(?<year>\d{4})-(?<month>\d{1,2})(?:-(?<day>\d{1,2}))?/,
  /(?<year>\d{4})(?<month>\d{2})(?<day>\d{2})(?=T)/,
  /(?<year>\d{4})[/.](?<month>\d{1,2})[/.](?<day>\d{1,2})/,
  /(?<month>\d{1,2})[/-](?<day>\d{1,2})[/-](?<year>\d{4}|\d{2})/,
  /(?<day>\d{1,2})\.(?<month>\d{1,2})\.(?<year>\d{4}|\d{2})/,
  /(?<day>\d{1,2})(?:st|nd|rd|th)?[ -]+(?<name>[a-z]{3,9})\.?,?[ -]+(?<year>\d{4})/,
  /(?<name>[a-z]{3,9})\.? (?<day>\d{1,2})(?:st|nd|rd|th)?,? (?<year>\d{4})/,
];

const weekday = /(?:(?:sun|mon|tue|wed|thu|fri|sat)[a-z]*,? )?/;
const time =
  /(?:T|,? (?:at )?)(?<hour>\d{1,2})(?::?(?<minute>\d{2})(?::?(?<second>\d{2})(?:[.,](?<fraction>\d+))?)?|(?= ?[ap]))/;
const half = /(?: ?(?<half>[ap])\.?m\.?)?/;
const offset =
  /(?: ?(?<utc>z|gmt|utc)?(?:(?<sign>[+-])(?<offset_hour>\d{2}):?(?<offset_minute>\d{2})?)?)/;
const zone_name = /(?: ?\([^)]*\))?/;

const patterns = days.map(
  (day) =>
    new RegExp(
      `^${weekday.source}${day.source}(?:${time.source}${half.source}${offset.source}${zone_name.source})?$`,
      'i',
    ),
);

/** Reads ISO 8601, the texts of mails and web headers, and what people type in English. */
export function read_date_text(text: string): DateText | null {
  // Browsers write a narrow space before "PM". With single spaces no pattern has to search.
  const spaced = in_latin_signs(text).trim().replace(/\s+/g, ' ');
  for (const pattern of patterns) {
    const found = pattern.exec(spaced)?.groups;
    if (found) return read(found);
  }
  return null;
}

function read(found: Record<string, string | undefined>): DateText | null {
  const month = found.name
    ? months.findIndex((name) => name.startsWith(found.name?.toLowerCase() ?? ''))
    : Number(found.month) - 1;
  let hour = Number(found.hour ?? 0);
  if (found.half) {
    if (hour < 1 || hour > 12) return null;
    hour = (hour % 12) + (found.half.toLowerCase() === 'p' ? 12 : 0);
  }
  const fields = [
    full_year(found.year ?? ''),
    month,
    Number(found.day ?? 1),
    hour,
    Number(found.minute ?? 0),
    Number(found.second ?? 0),
    Number((found.fraction ?? '').slice(0, 3).padEnd(3, '0')),
  ];
  if (!found.utc && !found.sign) return { fields };
  const minutes = Number(found.offset_hour ?? 0) * 60 + Number(found.offset_minute ?? 0);
  return { fields, offset: found.sign === '-' ? -minutes : minutes };
}

/** Two digits name a year from 1950 to 2049. */
function full_year(digits: string): number {
  const year = Number(digits);
  if (digits.length > 2) return year;
  return year + (year < 50 ? 2000 : 1900);
}
