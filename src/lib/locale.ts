import { UnexpectedError } from '@/u/shared/errors';
import { get_or_make } from '@/u/shared/get_or_make';
import { in_latin_signs } from '@/u/shared/latin_signs';
import { dec_to_string } from '@/u/shared/numbers';
import { on_server } from '@/u/shared/run_environment';
import {
  infer_separators_from_number,
  interpret_separators,
  type Separators,
} from './number_separators';

export {
  infer_separators_from_number,
  interpret_separators,
  is_group_valid,
} from './number_separators';

/** How a region writes numbers, learned from a number that it wrote. */
interface Notation {
  decimal_separator: string;
  /** The empty text where the region does not group. */
  group_separator: string;
  /** Digits after the decimal separator of the sample. */
  decimal_digits: number;
}

interface LearnedNotation extends Notation {
  /** Matches a whole number in the region's own groups: some are not of three digits. */
  own_groups: RegExp | null;
}

const cache = new Map<string, Locale>();

/** Writes numbers for a language and region, and reads what people type in any usual notation. */
export class Locale {
  /** "en_us" */
  readonly posix_code: string;
  /** "en-US" */
  readonly ietf_code: string;
  private learned?: LearnedNotation;
  private readonly formatters = new Map<number | undefined, Intl.NumberFormat>();

  constructor({ posix_code, ietf_code }: { posix_code?: string; ietf_code?: string }) {
    if (posix_code && ietf_code) {
      throw new UnexpectedError("Can't provide two codes for a Locale");
    }
    if (posix_code) {
      this.posix_code = posix_code;
      this.ietf_code = Locale.posix_to_ietf(posix_code);
    } else if (ietf_code) {
      this.posix_code = Locale.ietf_to_posix(ietf_code);
      this.ietf_code = ietf_code;
    } else {
      throw new UnexpectedError('Must provide a code to construct a Locale');
    }
  }

  static from_posix(posix_code: string): Locale {
    return cached(`posix ${posix_code}`, () => new Locale({ posix_code }));
  }

  static from_ietf(ietf_code: string): Locale {
    return cached(`ietf ${ietf_code}`, () => new Locale({ ietf_code }));
  }

  static posix_to_ietf(code: string): string {
    const [language = '', region] = code.split('_');
    return region ? `${language}-${region.toUpperCase()}` : language;
  }

  static ietf_to_posix(code: string): string {
    const [language = '', region] = code.split('-');
    return region ? `${language}_${region.toLowerCase()}` : language;
  }

  get decimal_separator(): string {
    return this.get_regional_separators().decimal_separator;
  }
  get group_separator(): string {
    return this.get_regional_separators().group_separator;
  }
  get decimal_digits(): number {
    return this.get_regional_separators().decimal_digits;
  }

  get_regional_separators(): Notation {
    const { decimal_separator, group_separator, decimal_digits } = this.notation();
    return { decimal_separator, group_separator, decimal_digits };
  }

  private notation() {
    this.learned ??= learn(this.format_number(111111111.1111111));
    return this.learned;
  }

  /** With a count of digits, exactly so many follow the decimal separator. */
  format_number(number: number, digits?: number | null): string {
    const fraction = digits == null ? undefined : Math.min(Math.max(digits, 0), 20);
    if (typeof Intl === 'undefined') {
      return fraction === undefined ? String(number) : number.toFixed(fraction);
    }
    const make = () => number_format(this.ietf_code, fraction);
    return get_or_make(this.formatters, fraction, make).format(number);
  }

  /** Up to 15 significant digits, without groups. */
  format_decimal(number: number): string {
    // Whole numbers needn't wait for the region's notation, which takes a phone its time.
    return dec_to_string(number).replace('.', () => this.decimal_separator);
  }

  /**
   * Reads whatever this region shows, and the other usual notations where the text leaves no doubt.
   * What follows the number ("12 kg", "25%") is ignored. NaN for a text that is no number.
   */
  parse_float(value: unknown): number {
    if (typeof value !== 'string') return Number.parseFloat(String(value));
    const text = in_latin_signs(value).trim();
    const [, sign = '', digits, exponent = ''] = typed_number.exec(text) ?? [];
    if (!digits) return Number.parseFloat(text);

    const { decimal_separator, group_separator } = this.separators_of(digits);
    const [whole = '', ...fraction] = decimal_separator
      ? digits.split(decimal_separator)
      : [digits];
    const ungrouped = group_separator ? whole.replaceAll(group_separator, '') : whole;
    const number = [ungrouped, ...fraction].join('.');
    return /^\d*(?:\.\d*)?$/.test(number)
      ? Number.parseFloat(sign + number + exponent)
      : Number.NaN;
  }

  private separators_of(digits: string): Separators {
    if (digits.includes(ARABIC_POINT)) return arabic;
    const { own_groups, ...notation } = this.notation();
    const group_separator = in_latin_signs(notation.group_separator);
    const decimal_separator =
      interpret_separators(digits).decimal_separator ?? notation.decimal_separator;
    // Groups that only this region writes so, or that are set apart by more than "," and ".".
    if (own_groups?.test(digits.split(decimal_separator, 1)[0] ?? '')) {
      return { decimal_separator, group_separator };
    }
    return infer_separators_from_number(digits, { ...notation, group_separator });
  }
}

function cached(key: string, make: () => Locale): Locale {
  const locale = cache.get(key) ?? make();
  // On the server each request has a language of its own.
  if (!on_server()) cache.set(key, locale);
  return locale;
}

/** Only Latin digits can be read again. Some platforms refuse the wish for them, and iPhones don't hear it. */
function number_format(code: string, digits: number | undefined): Intl.NumberFormat {
  const options = { minimumFractionDigits: digits, maximumFractionDigits: digits ?? 20 };
  const make = (wanted: string) => new Intl.NumberFormat(wanted, options);
  let format: Intl.NumberFormat;
  try {
    format = make(`${code}-u-nu-latn`);
  } catch {
    format = make(code);
  }
  return format.format(1).includes('1') ? format : make('en');
}

/** Reads the notation off a number that consists of ones. */
function learn(sample: string): LearnedNotation {
  const decimal = sample.search(/[^1]1*$/);
  const whole = sample.slice(0, decimal);
  const group_separator = /[^1]/.exec(whole)?.[0] ?? '';
  return {
    decimal_separator: sample[decimal] ?? '',
    group_separator,
    decimal_digits: sample.length - decimal - 1,
    own_groups: group_separator ? groups_like(whole.split(group_separator), group_separator) : null,
  };
}

function groups_like(sample: string[], separator: string): RegExp {
  const [last = '', inner = ''] = sample.reverse();
  const group = in_latin_signs(separator).replace('.', '\\.');
  const size = inner.length;
  return new RegExp(`^\\d{1,${size}}(?:${group}\\d{${size}})*${group}\\d{${last.length}}$`);
}

/** It has no other meaning, whatever the region. */
const ARABIC_POINT = '\u066b';
const arabic: Separators = { decimal_separator: ARABIC_POINT, group_separator: '\u066c' };

/** A number at the start of a plain text: its sign, digits with what separates them, exponent. */
const typed_number = /^([+-]?)([.,]?\d(?:[.,' \u060c\u066b\u066c]*\d)*)(e[+-]?\d+)?/i;
