import { type Box, boxes_of, type FlowElement, type FlowIndex } from './indexes';

/*
 * How the boxes of a container share its width: they stand beside each other as long as all find room,
 * then grow or shrink, and their margins with them, until the line is full.
 */

/** A box on a line of the page, with the limits that it has there. */
export interface PlacedBox {
  box: Box;
  least: number;
  /** Nothing when there is no limit. */
  most: number | undefined;
  /** The margin before it, and after it where it ends the line. */
  left: number;
  right: number;
  /** Whether the margin counted when the line was broken. */
  breaks: { left: boolean; right: boolean };
}

export interface DisplayLine {
  idx: number;
  boxes: PlacedBox[];
  top_margin: number;
  topmost?: string;
}

/** Of the shown elements: what the boxes can be at a width. Boxes without any are left out. */
export function break_lines(
  index: FlowIndex,
  width: number,
  is_shown: (element: FlowElement) => boolean,
): DisplayLine[] {
  const lines: DisplayLine[] = [];
  let line: DisplayLine | undefined;
  let used = 0;
  for (let at = 0; at < index.lines_length; at++) {
    const boxes = boxes_of(index, at);
    const leading = boxes[0]?.left_margin ?? 0;
    const right = boxes.at(-1)?.right_margin ?? 0;
    if (!index.elements[boxes[0]?.first ?? '']?.wtp) line = undefined;
    for (const box of boxes) {
      const shown = elements_of(index, box).filter(is_shown);
      if (!shown.length) continue;
      const least = Math.min(width, Math.max(...shown.map(({ mw }) => mw)));
      const before = line?.boxes.at(-1)?.box;
      const breaks = {
        left: !(box.align === 'right' && (!before || before.align === 'left')),
        right: box.align !== 'left',
      };
      let left = before ? box.left_margin : leading;
      const need = least + (breaks.left ? left : 0) + (breaks.right ? right : 0);
      if (!line || used + need > width) {
        const { top_margin = 0, topmost } = index.lines[at] ?? {};
        line = { idx: lines.length, boxes: [], top_margin, topmost };
        lines.push(line);
        used = 0;
        left = leading;
      }
      line.boxes.push({ box, least, most: greatest_width(box, shown), left, right, breaks });
      used += least + left;
    }
  }
  return lines;
}

export const elements_of = ({ elements }: FlowIndex, box: Box): FlowElement[] =>
  box.contains.map((id) => elements[id]).filter((element) => element !== undefined);

/** One element without a limit frees the box, as far as the box has none of its own. */
function greatest_width(box: Box, shown: readonly FlowElement[]): number | undefined {
  const limits = shown.map(({ maxw, iw }) =>
    maxw == null ? Number.POSITIVE_INFINITY : (maxw / iw) * box.iw,
  );
  const limit = Math.max(...limits);
  return Number.isFinite(limit) ? limit : box.max_width;
}

/** The first margins are those before each box; the last one ends the line. */
export interface Margin {
  size: number;
  /** Whether it gives way. */
  is_free: boolean;
}

export function margins_of({ boxes }: DisplayLine): Margin[] {
  const before = boxes.map(({ box, left }, at) => ({
    size: left,
    is_free: box.align !== 'left' && boxes[at - 1]?.box.align !== 'right',
  }));
  const last = boxes.at(-1);
  return [...before, { size: last?.right ?? 0, is_free: last?.box.align !== 'right' }];
}

interface LineSizes {
  /** Of the boxes. */
  widths: number[];
  /** Drawn margins, as `margins_of` orders them. */
  margins: number[];
  collapses: boolean;
  /** How much of their size the free margins keep, and what is missing even then. */
  margin_factor: number;
  missing: number;
}

const sum = (numbers: readonly number[]) => numbers.reduce((total, one) => total + one, 0);

/** Fills the line. What is missing is taken from the boxes first, and then from free margins. */
export function size_line(line: DisplayLine, width: number): LineSizes {
  const { boxes } = line;
  const margins = margins_of(line);
  const free = margins.filter(({ is_free }) => is_free);
  const free_sum = sum(free.map(({ size }) => size));
  const can_shrink = sum(boxes.map(({ box, least }) => box.iw - least));
  const can_grow = sum(boxes.map(growth));
  let missing =
    sum([...boxes.map(({ box }) => box.iw), ...margins.map(({ size }) => size)]) - width;

  let factor = 1;
  let collapses = false;
  if (can_shrink !== 0) {
    const [only] = boxes;
    collapses = boxes.length === 1 && (only?.box.collapse_margin ?? 0) >= width;
    if (collapses) missing -= free_sum;
    const grown = can_shrink - missing;
    if (grown < 0) {
      factor = 0;
      missing -= can_shrink;
    } else if (grown > can_grow) {
      factor = can_grow / can_shrink;
      missing += can_grow - can_shrink;
    } else {
      factor = grown / can_shrink;
      missing = 0;
    }
  }

  let margin_factor = 1;
  if (free_sum !== 0 && collapses) margin_factor = 0;
  else if (free_sum !== 0) {
    margin_factor = (free_sum - missing) / free_sum;
    missing = 0;
  }
  const share = free.length ? missing / free.length : 0;
  return {
    widths: share_width(boxes, factor),
    margins: margins.map(({ size, is_free }) => (is_free ? size * margin_factor - share : size)),
    collapses,
    margin_factor,
    missing,
  };
}

function growth({ box, least, most }: PlacedBox): number {
  if (most !== undefined) return most - least;
  return box.iw === least ? 0 : Number.POSITIVE_INFINITY;
}

/** What a box may not take goes to the others, until less than a pixel is left or nobody takes it. */
function share_width(boxes: readonly PlacedBox[], factor: number): number[] {
  const shares = boxes.map(({ box, least, most = Number.POSITIVE_INFINITY }) => {
    const room = box.iw - least;
    return { room, most, width: least + room * factor };
  });
  for (;;) {
    let rest = 0;
    for (const share of shares) {
      rest += Math.max(0, share.width - share.most);
      share.width = Math.min(share.width, share.most);
    }
    const takers = shares.filter(({ width, most }) => width < most);
    const total = sum(takers.map(({ room }) => room));
    if (rest < 1 || total <= 0) return shares.map(({ width }) => width);
    for (const taker of takers) taker.width += (rest * taker.room) / total;
  }
}
