import { or_throw } from '@/lib';
import { UnexpectedError } from '@/u/shared/errors';

/** Currencies without a smaller unit: the payment services take their amounts as they are. */
const ZERO_DECIMAL_CURRENCIES: ReadonlySet<string> = new Set(
  'BIF CLP DJF GNF JPY KMF KRW MGA PYG RWF UGX VND VUV XAF XOF XPF'.split(' '),
);

type Amount = number | null | undefined;

/** Halves go away from zero; a half that binary arithmetic moved a hair below is one too. */
function round(amount: number): number {
  const clean = Number(Math.abs(amount).toPrecision(15));
  return Math.sign(amount) * Math.round(clean);
}

/** In the smallest unit of the currency. */
export function stripe_amount(amount: number, has_decimals: boolean): number {
  return round(has_decimals ? amount * 100 : amount);
}

export function kestro_amount(amount: number, has_decimals: boolean): number {
  return has_decimals ? amount / 100 : round(amount);
}

export function is_zero_decimal_currency(currency?: string | null): boolean {
  return !!currency && ZERO_DECIMAL_CURRENCIES.has(currency.toUpperCase());
}

/**
 * Apps of a version below 14 have charged yen as if they had cents since before the difference was
 * known, and their prices are set accordingly.
 */
function has_decimals(currency?: string | null, only_after_rv14?: boolean): boolean {
  const is_old = !!only_after_rv14 && or_throw().kestro_version() < 14;
  return is_old || !is_zero_decimal_currency(currency);
}

interface AppAmount {
  service_name: string;
  kestro_amount: Amount;
  currency?: string | null;
  only_after_rv14?: boolean;
}

/** An amount of the app in the unit of the payment service. */
export function get_service_corrected_amount(request: AppAmount): number | null {
  const { service_name, kestro_amount: amount, currency, only_after_rv14 } = request;
  if (service_name !== 'stripe' && service_name !== 'braintree') {
    throw new UnexpectedError('unsupported service', { service_name });
  }
  if (amount == null) return null;
  return service_name === 'stripe'
    ? stripe_amount(amount, has_decimals(currency, only_after_rv14))
    : round(amount * 100) / 100;
}

/** An amount of a payment service as the app has it. */
export function get_kestro_corrected_amount(
  amount: Amount,
  currency?: string | null,
  only_after_rv14?: boolean,
): number | null {
  if (amount == null) return null;
  return kestro_amount(amount, has_decimals(currency, only_after_rv14));
}
