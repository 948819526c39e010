import { type DisplayLine, margins_of, size_line } from './display_lines';
import type { Box } from './indexes';

type Side = 'left' | 'right';

/** Why a margin is as wide as it is, for the author who looks at the layout in the editor. */
interface MarginRecord {
  /** Whether it counted when the line was broken. */
  break_first: boolean;
  /** The element that asks for it, and on which side of it. */
  from_element?: string;
  from_dir: Side;
  original: number;
  /** The element that holds it fast, and from which side. */
  fixed?: string;
  fixed_dir?: Side;
  actual: number;
  collapsed: boolean;
  stretched: boolean;
  squeezed: boolean;
  things_to_break: boolean;
}

export interface BoxMargins {
  left: MarginRecord;
  right: MarginRecord;
  top: { actual: number; from_element?: string };
}

export function margins_around(box: Box, line: DisplayLine, width: number): BoxMargins | undefined {
  const { boxes } = line;
  const at = boxes.findIndex((one) => one.box === box);
  const placed = boxes[at];
  if (!placed) return undefined;
  const sizes = size_line(line, width);
  const all = margins_of(line);
  const record = (index: number, held: Holder | undefined, from: Holder, breaks: boolean) => ({
    break_first: breaks,
    from_element: from.element,
    from_dir: from.side,
    original: all[index]?.size ?? 0,
    fixed: held?.element,
    fixed_dir: held?.side,
    actual: sizes.margins[index] ?? 0,
    collapsed: sizes.collapses && held?.side !== (index === boxes.length ? 'right' : 'left'),
    stretched: sizes.margin_factor > 1 || sizes.missing < 0,
    squeezed: sizes.margin_factor < 1 || sizes.missing > 0,
    things_to_break: boxes.length > 1,
  });
  const before = (index: number): MarginRecord => {
    const [here, last] = [boxes[index], boxes[index - 1]];
    const from: Holder = { element: here?.box.leftmost, side: 'left' };
    const held = here?.box.align === 'left' ? from : held_by(last?.box, 'right');
    return record(index, held, from, !!here?.breaks.left);
  };
  const is_last = at === boxes.length - 1;
  const end: Holder = { element: box.rightmost, side: 'right' };
  return {
    left: before(at),
    // Between two boxes there is one margin.
    right: is_last
      ? record(at + 1, held_by(box, 'right'), end, placed.breaks.right)
      : before(at + 1),
    top: { actual: line.top_margin, from_element: line.topmost },
  };
}

interface Holder {
  element: string | undefined;
  side: Side;
}

const held_by = (box: Box | undefined, side: Side): Holder | undefined =>
  box?.align === side
    ? { element: side === 'right' ? box.rightmost : box.leftmost, side }
    : undefined;
