import { KIBIBYTE, STORAGE_UNITS } from '@/constants/storage_units';
import { DAY_H } from '@/constants/time';
import type { AuthorValue } from '@/lang/contracts/values';

/**
 * Reads a finite number, or null. Of a text its leading number counts ("12px"); a value of another
 * kind that passes as a number, such as true, comes back as it is.
 */
export function to_num(value: AuthorValue): number | null {
  if (value == null) return null;
  const number = typeof value === 'string' ? Number.parseFloat(value) : value;
  return Number.isFinite(Number(number)) ? number : null;
}

/** Groups every run of three digits: pass whole numbers only. */
export function add_thousand_sep(value: unknown, separator = ','): string {
  if (value == null) return '';
  return String(value).replace(/\B(?=(?:\d{3})+(?!\d))/g, () => separator);
}

export function add_thousand_sep_locale(value: unknown, locale: string): string {
  const number = value == null ? Number.NaN : Number(value);
  return Number.isNaN(number) ? '' : new Intl.NumberFormat(locale).format(number);
}

/** Two significant digits and a letter: "1.2K". */
export function compact_number(number: number): string {
  return new Intl.NumberFormat('en', { notation: 'compact' }).format(number);
}

export function compact_memory(gigabytes: number): string {
  const text = new Intl.NumberFormat('en', {
    notation: 'compact',
    style: 'unit',
    unit: 'byte',
    unitDisplay: 'narrow',
  }).format(gigabytes * 1e9);
  // A billion bytes read "1BB".
  return text.replace('BB', 'GB');
}

export function compact_hours(hours: number): string {
  if (hours < DAY_H) return `${hours} ${hours === 1 ? 'hour' : 'hours'}`;
  const days = hours / DAY_H;
  return `${days} ${days === 1 ? 'day' : 'days'}`;
}

export function format_bytes(count: number, decimals = 0): string {
  if (count === 0) return `0 ${STORAGE_UNITS[0]}`;
  const power = Math.floor(Math.log(count) / Math.log(KIBIBYTE));
  const unit = Math.min(Math.max(power, 0), STORAGE_UNITS.length - 1);
  const size = (count / KIBIBYTE ** unit).toFixed(unit === 0 ? 0 : decimals);
  return `${Number(size)} ${STORAGE_UNITS[unit]}`;
}
