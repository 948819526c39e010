import { beginning_with_number } from '@/core/core_ktypes/utilities/number_in_text';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { format_date, mk_date, require_date_library } from '@/u/shared/dates';
import { in_latin_signs } from '@/u/shared/latin_signs';
import { dec_to_string } from '@/u/shared/numbers';

/** What the formatter of a web page is told. A phone's formatter heeds none of it. */
type Pattern = Record<string, unknown>;

export interface MaskOptions {
  /** Digits after the decimal separator. */
  digits?: number;
  /** The zone in which dates are read and shown: the device's unless given. */
  timezone?: string | null;
}

interface MaskedField {
  value: string;
  inputmask?: { unmaskedvalue(): string; isComplete(): boolean };
}

/** How a text input shows a value of its content format, and reads what is typed. */
export class InputMask {
  readonly caption: string;
  readonly mask: Pattern;
  /** The data type of the value. */
  readonly ktype: string = 'text';

  constructor(caption: string, mask: Pattern) {
    this.caption = caption;
    this.mask = mask;
  }

  get_mask(more?: Pattern): Pattern {
    return { greedy: false, ...this.mask, ...more };
  }
  format_text(text: string | null | undefined, more?: Pattern): string {
    return globalThis.input_mask_formatter.format(text ?? '', this.get_mask(more));
  }
  format_val(value: AuthorValue, _options?: MaskOptions): string {
    return this.format_text(value == null ? '' : String(value));
  }
  parse_val(text: string, _options?: MaskOptions): AuthorValue {
    return text;
  }
  /** For the field of a web page, which may show signs that belong to its mask alone. */
  get_val(field: MaskedField, options?: MaskOptions): AuthorValue {
    return this.parse_val(field.inputmask?.unmaskedvalue() || field.value, options);
  }
  is_valid_text(text: string): boolean {
    return globalThis.input_mask_formatter.isValid(this.format_text(text), this.get_mask());
  }
}

class TelMask extends InputMask {
  override format_val(value: AuthorValue): string {
    return value == null || value === '' ? '' : super.format_val(value);
  }
}

class NumberMask extends InputMask {
  override readonly ktype = 'number';
  readonly type: 'integer' | 'float';

  constructor(caption: string, type: 'integer' | 'float', mask: Pattern) {
    super(caption, mask);
    this.type = type;
  }

  override get_mask(more?: Pattern): Pattern {
    const { decimal_separator, group_separator } = or_throw().locale();
    const separators = { radixPoint: decimal_separator, groupSeparator: group_separator };
    return super.get_mask({ ...separators, ...more });
  }
  override format_val(value: AuthorValue, options?: MaskOptions): string {
    if (value == null) return '';
    const number = or_throw().locale().format_number(value, options?.digits);
    return this.format_text(number, { ...options });
  }
  override parse_val(text: string, _options?: MaskOptions): number | null {
    // People set groups of digits apart with a blank, also where their region doesn't.
    const typed = beginning_with_number(text).replace(/(\d) (?=\d)/g, '$1');
    const number = or_throw().locale().parse_float(typed);
    if (!Number.isFinite(number)) return null;
    return this.type === 'integer' ? Math.trunc(number) : number;
  }
  override is_valid_text(text: string): boolean {
    if (this.type === 'float') return true;
    const number = this.parse_val(text);
    return number === 0 || (number !== null && dec_to_string(number) === text);
  }
}

/** A part of one, shown as so many of a hundred. */
class PercentageMask extends NumberMask {
  override format_val(value: AuthorValue, options?: MaskOptions): string {
    return super.format_val(to_percent(value), options);
  }
  override parse_val(text: string, options?: MaskOptions): number | null {
    const percent = super.parse_val(text, options);
    return percent === null ? null : percent / 100;
  }
}

/** Without the noise of binary arithmetic: 0.07 makes 7. What is no number stays as it is. */
export function to_percent(value: AuthorValue): AuthorValue {
  const number = or_throw().locale().parse_float(value);
  return Number.isNaN(number) ? value : Number((number * 100).toPrecision(12));
}

type DatePart = 'dd' | 'mm' | 'yyyy';
const digits: Record<DatePart, string> = { dd: '\\d{1,2}', mm: '\\d{1,2}', yyyy: '\\d{4}' };

class DateMask extends InputMask {
  override readonly ktype = 'date';
  readonly separator: string;
  readonly order: readonly DatePart[];
  readonly date_format: string;
  private readonly typed: RegExp;

  constructor(caption: string, separator: string, order: readonly DatePart[]) {
    const date_format = order.join(separator);
    super(caption, {
      alias: 'datetime',
      inputFormat: date_format,
      placeholder: date_format,
      onBeforeMask: (text: string) => this.in_own_order(text),
    });
    this.separator = separator;
    this.order = order;
    this.date_format = date_format;
    const parts = order.map((part) => `(?<${part}>${digits[part]})`);
    this.typed = new RegExp(`^${parts.join(`\\${separator}`)}$`);
  }

  override format_val(value: AuthorValue, options?: MaskOptions): string {
    return format_date(mk_date(value), this.date_format, null, options?.timezone);
  }
  /** Other programs write dates with the year first, and people paste them. */
  private in_own_order(text: string): string {
    const [, yyyy = '', mm = '', dd = ''] = /^(\d{4})\D(\d\d?)\D(\d\d?)$/.exec(text.trim()) ?? [];
    const parts = { yyyy, mm: mm.padStart(2, '0'), dd: dd.padStart(2, '0') };
    return yyyy ? this.order.map((part) => parts[part]).join(this.separator) : text;
  }
  /** Midnight of that day. What is no whole date yet gives a date that isn't valid. */
  override parse_val(text: string, options?: MaskOptions): Date | null {
    if (!text) return null;
    const { yyyy, mm, dd } =
      this.typed.exec(this.in_own_order(in_latin_signs(text)).trim())?.groups ?? {};
    const zone = options?.timezone ?? or_throw().current_timezone();
    return require_date_library()
      .tz([Number(yyyy), Number(mm) - 1, Number(dd)], zone)
      .toDate();
  }
  /** The field's mask would make the year 2600 of an unfinished "26". */
  override get_val(field: MaskedField, options?: MaskOptions): AuthorValue {
    const { inputmask } = field;
    const is_unfinished = inputmask?.unmaskedvalue() && !inputmask.isComplete();
    return is_unfinished ? this.parse_val(field.value, options) : super.get_val(field, options);
  }
  override is_valid_text(text: string): boolean {
    return mk_date(text) !== null;
  }
}

const number = { alias: 'numeric', placeholder: '', autoGroup: true, _radixDance: false };
const plain = (mask: string, more?: Pattern): Pattern => ({ placeholder: '', mask, ...more });
const time = (inputFormat: string, placeholder: string): Pattern => ({
  alias: 'datetime',
  inputFormat,
  placeholder,
});

/** Browsers fill in, and people paste, the country's code, for which the pattern has no room. */
const without_country = (text: string): string => text.replace(/^\D*1(?=\D*(?:\d\D*){10}$)/, '');

/** The same where somebody types it: "+", and then 1. */
let follows_plus = false;
const is_own_digit = (_typed: unknown, _at: unknown, sign: string): boolean => {
  const belongs = !(follows_plus && sign === '1');
  follows_plus = sign === '+';
  return belongs;
};

/** By content format. In a pattern "9" is one digit. */
export const masks = {
  us_phone: new TelMask('US Phone', {
    mask: '(999) 999-9999',
    placeholder: '_',
    inputmode: 'tel',
    onBeforeMask: without_country,
    preValidation: is_own_digit,
  }),
  us_ssn: new InputMask('US SSN', { alias: 'ssn' }),
  percentage: new PercentageMask('Percentage', 'float', {
    alias: 'decimal',
    suffix: '%',
    placeholder: '0',
    inputmode: 'text',
  }),
  currency: new NumberMask('Currency', 'float', {
    alias: 'currency',
    digits: 2,
    inputmode: 'decimal',
  }),
  date: new DateMask('Date', '/', ['mm', 'dd', 'yyyy']),
  date_2: new DateMask('Euro date', '.', ['dd', 'mm', 'yyyy']),
  time: new InputMask('Time', time('HH:MM:ss', 'hh:mm:ss')),
  time_no_seconds: new InputMask('Time (no seconds)', time('hh:MM tt', 'hh:mm xx')),
  military_time_no_seconds: new InputMask('Military time (no seconds)', time('HH:MM', 'HH:mm')),
  date_time: new InputMask('Date/Time', time('mm/dd/yyyy HH:MM:ss', 'mm/dd/yyyy hh:mm:ss')),
  date_time_no_seconds: new InputMask(
    'Date/Time (no seconds)',
    time('mm/dd/yyyy hh:MM tt', 'mm/dd/yyyy hh:mm xm'),
  ),
  numerical_ref: new InputMask('Text (numbers only)', plain('9{1,}', { inputmode: 'numeric' })),
  credit_card_number: new InputMask('Credit card number', plain('9999 9999 9999 [9][9][9][9]')),
  credit_card_cvc: new InputMask('Credit card CVC', plain('9{3,4}')),
  credit_card_exp_month: new InputMask('Credit card exp month', plain('9[9]')),
  credit_card_exp_year: new InputMask('Credit card exp year', plain('9999')),
  bank_routing_number: new InputMask('Routing number', plain('999999999')),
  int_number: new NumberMask('Integer', 'integer', { ...number, digits: 0 }),
  float_number: new NumberMask('Decimal', 'float', { ...number, inputmode: 'text' }),
} satisfies Record<string, InputMask>;
