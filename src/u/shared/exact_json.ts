/** Such a number may have more digits than one of JavaScript keeps. */
const LONG = /\d{16}/;

/** As `JSON.parse` reads it, but for whole numbers that would lose digits: these are ids, and become texts. */
export function parse_exactly(text: string): unknown {
  return LONG.test(text) ? JSON.parse(text, keep_digits) : JSON.parse(text);
}

/** Older engines don't tell how the number was written. */
function keep_digits(_key: string, value: unknown, context?: { source?: string }): unknown {
  if (!Number.isInteger(value) || Number.isSafeInteger(value)) return value;
  const { source = '' } = context ?? {};
  return /^-?\d+$/.test(source) ? source : value;
}
