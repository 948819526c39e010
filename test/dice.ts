import seedrandom from 'seedrandom';

/** The same throws for the same seed. */
export function make_dice(seed: number) {
  const next = seedrandom(String(seed));
  return {
    below: (limit: number) => Math.floor(next() * limit),
    one_of: <T>(list: readonly T[]): T => list[Math.floor(next() * list.length)] as T,
    happens: (chance: number) => next() < chance,
  };
}
