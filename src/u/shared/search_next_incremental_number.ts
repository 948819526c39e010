export interface SearchOptions {
  /** May be costly: it is asked about 2 log₂ n times to find n. */
  isPresent: (value: number) => boolean;
  startValue: number;
}

/**
 * The first free number of a sequence without gaps: doubles until a number is free, then halves the
 * distance to the last one that was taken.
 */
export function searchNextIncrementalNumber({ isPresent, startValue }: SearchOptions): number {
  let taken = startValue;
  let free = startValue;
  while (isPresent(free)) {
    taken = free;
    free = free === 0 ? 1 : free * 2;
  }
  while (taken + 1 < free) {
    const middle = Math.floor((taken + 1 + free) / 2);
    if (isPresent(middle)) taken = middle;
    else free = middle;
  }
  return free;
}
