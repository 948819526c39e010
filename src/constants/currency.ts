/** Names under which stored apps have a currency's symbol. */
export const legacy_currency_symbols: Record<string, string> = {
  dollar: '$',
  euro: '€',
  pound: '£',
  yen: '¥',
  rand: 'R',
  naira: '₦',
  won: '₩',
  peso: '₱',
  bgn: 'Лв',
};

/** Offered to plugin code. */
export const currency_symbols: readonly string[] = [
  ...Object.values(legacy_currency_symbols),
  'ر.س',
  'د.إ',
  'kr',
  '₹',
];
