/*
 * Runs the breaking and sizing of lines together on small made-up pages and compares whole rows of
 * numbers. Each case is turned into a flow index, broken into lines at a width, and every line is
 * then sized at that same width. An expected row alternates margin and box width, starting and
 * ending with a margin.
 */
import { expect, test } from 'vitest';
import { break_lines, size_line } from './display_lines';
import { type Box, copy_flow_index, type FlowElement } from './indexes';

type Drawn = Partial<Box> & Pick<FlowElement, 'mw'> & Partial<Pick<FlowElement, 'maxw' | 'wtp'>>;

/** Lines of boxes with one element each, as wide as it. */
function index_of(lines: Drawn[][]) {
  const index = copy_flow_index();
  index.lines_length = lines.length;
  lines.forEach((drawn, line_idx) => {
    const ids = drawn.map((_, at) => `${line_idx}.${at}`);
    // Spreading the array gives an object keyed by position, so `boxes_length` has to be set
    // beside it.
    index.lines[line_idx] = { boxes: { ...ids }, boxes_length: ids.length, top_margin: line_idx };
    drawn.forEach(({ mw, maxw, wtp, iw = 200, ...box }, at) => {
      const id = ids[at] as string;
      index.elements[id] = { iw, ih: 10, il: 0, it: 0, mw, maxw, wtp };
      const margins = { left_margin: 20, right_margin: 20 };
      const place = { box_id: id, line_idx, first: id, contains: [id] };
      // `box` is spread last so that a case can override margins or set `align`; `iw` goes to box
      // and element alike, which keeps their ratio at 1 when `maxw` is scaled.
      index.boxes[id] = { ...place, iw, ih: 10, ...margins, ...box };
    });
  });
  return index;
}

/** Per line: what stands on it, margins and widths in turn. */
const laid_out = (lines: Drawn[][], width: number) =>
  break_lines(index_of(lines), width, () => true).map((line) => {
    const { widths, margins } = size_line(line, width);
    // There is one margin more than there are widths; the empty list for the missing width
    // disappears in `flat`.
    return margins.flatMap((margin, at) => [margin, widths[at] ?? []].flat());
  });

/**
 * With `iw` at its default of 200 too, this box has no room to shrink or grow, so only margins can
 * change.
 */
const stiff = { mw: 200 };
/**
 * At 500 the collapse applies, as 600 >= 500: the margins' 100 goes to the box, 400 + 100 = 500.
 * At 700 it doesn't, and the box takes the spare 200 itself.
 */
const alone = { iw: 400, mw: 300, left_margin: 50, right_margin: 50, collapse_margin: 600 };

test.each<[string, Drawn[][], number, number[][]]>([
  ['boxes stand side by side', [[stiff, stiff, stiff]], 680, [[20, 200, 20, 200, 20, 200, 20]]],
  [
    'or below each other, with the first margin of their line',
    [[{ ...stiff, left_margin: 30 }, stiff, stiff]],
    500,
    [
      [43, 200, 29, 200, 29],
      [180, 200, 120],
    ],
  ],
  [
    'a line may go on where the last one ended',
    [[stiff], [{ ...stiff, wtp: true }]],
    460,
    [[20, 200, 20, 200, 20]],
  ],
  [
    'boxes shrink before their margins do',
    [[{ mw: 100 }, { mw: 150 }]],
    400,
    [[20, 160, 20, 180, 20]],
  ],
  ['a box alone loses its margins where its author wants that', [[alone]], 500, [[0, 500, 0]]],
  ['but only in a narrow page', [[alone]], 700, [[50, 600, 50]]],
  ['and keeps its greatest width', [[{ ...alone, maxw: 450 }]], 500, [[25, 450, 25]]],
  ['a box that is held keeps its margin', [[{ mw: 200, align: 'left' }]], 440, [[20, 200, 220]]],
  [
    'what one box may not take goes to the others',
    [[{ mw: 100, maxw: 210 }, { mw: 100 }]],
    660,
    [[20, 210, 20, 390, 20]],
  ],
  [
    'or to nobody',
    [
      [
        { mw: 100, maxw: 210 },
        { mw: 200, maxw: 300 },
      ],
    ],
    660,
    [[50, 210, 50, 200, 50]],
  ],
])('%s', (_name, lines, width, sizes) => {
  // Rounded because margins scale by fractions: 30 and 20 times 100/70 give 42.86 and 28.57.
  expect(laid_out(lines, width).map((line) => line.map(Math.round))).toEqual(sizes);
});
