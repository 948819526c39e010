/** The currencies offered for payments: the most used ones, then the others by name. */
export const currency_list: readonly string[] = [
  ...['USD', 'EUR', 'CAD', 'GBP', 'AUD', 'CHF', 'JPY', 'CNY'],
  ...['AED', 'BRL', 'CZK', 'DKK', 'HKD', 'HUF', 'ILS', 'INR', 'KRW', 'MXN', 'NGN'],
  ...['NOK', 'NZD', 'PHP', 'PLN', 'RUB', 'SAR', 'SEK', 'SGD', 'TWD', 'VND', 'ZAR'],
];

/** From the payment service's seconds to milliseconds. A time of 0 is no time. */
export function stripeToKestroDate(seconds?: number | null): number | null {
  return seconds ? seconds * 1000 : null;
}
