/** Another one each time the app runs. */
const run = Math.floor(Math.random() * 2 ** 32);

/** FNV-1a, which goes on where it stopped. */
function hash(text: string, start = 0x811c9dc5): number {
  let state = start;
  for (let index = 0; index < text.length; index++) {
    state = Math.imul(state ^ text.charCodeAt(index), 0x01000193);
  }
  return state;
}

/** Spreads what differs in a few bits over all of them. */
function mix(state: number): number {
  const half = Math.imul(state ^ (state >>> 16), 0x85ebca6b);
  const whole = Math.imul(half ^ (half >>> 13), 0xc2b2ae35);
  return (whole ^ (whole >>> 16)) >>> 0;
}

/**
 * A shuffled copy. While the app runs the same seed gives the same order, in which an item that is
 * new finds its place without moving the others.
 */
export function random_order<T>(items: T[], seed: string, key_of: (item: T) => unknown): T[] {
  const start = mix(hash(seed, run));
  const rows = items.map((item) => ({ item, place: mix(hash(String(key_of(item)), start)) }));
  return rows.sort((a, b) => a.place - b.place).map(({ item }) => item);
}
