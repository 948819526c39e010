/** A floating group as it was drawn, and the width of its page then. In pixels. */
interface Drawn {
  width: number;
  least: number;
  most: number | undefined;
  left: number;
  page_width: number;
}

/** What of it is left on a page of another width: the group gives way first, then the room beside it. */
export function fit_across({ width, least, most, left, page_width }: Drawn, available: number) {
  const right = page_width - (left + width);
  const free = left + right;
  const can_shrink = width - least;
  let missing = page_width - available;
  let given = 0;
  if (can_shrink) {
    given = Math.min(can_shrink, missing);
    missing -= given;
  }
  const share = free && missing ? Math.max(0, (free - missing) / free) : 1;
  return {
    width: Math.min(width - given, most ?? Number.POSITIVE_INFINITY),
    left: left * share,
    right: right * share,
  };
}
