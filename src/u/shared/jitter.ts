/** The value moved by a random part of up to `fraction` of it: down, up, or either way for 0. */
export function jitterFloat(value: number, fraction = 0.1, direction = 0): number {
  const share = Math.min(Math.max(fraction, 0), 1);
  const random = Math.random();
  const way = direction === 0 ? 2 * random - 1 : Math.sign(direction) * random;
  return value + value * way * share;
}

export const jitter = (value: number, fraction?: number, direction?: number) =>
  Math.round(jitterFloat(value, fraction, direction));
