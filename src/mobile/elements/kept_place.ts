/** Of a row: where it begins, in points from the start of the list. */
interface Row<Item> {
  item: Item;
  place: number;
}

/** Whoever has scrolled less, in points, still waits for what comes at the start. */
export const READS_FROM = 50;

/**
 * How far the rows that somebody sees have moved, since they were `seen`, because of others that came or
 * went before them. A row that has moved by itself has lost its neighbour: nobody shall be taken along.
 */
export function moved_by<Item>(
  seen: readonly Row<Item>[],
  items: readonly Item[],
  place_of: (index: number) => number | undefined,
): number {
  for (const [at, { item, place }] of seen.entries()) {
    const next = seen[at + 1];
    const index = items.indexOf(item);
    if (index < 0 || (next && items[index + 1] !== next.item)) continue;
    return (place_of(index) ?? place) - place;
  }
  return 0;
}
