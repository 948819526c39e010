/*
 * Checks where a released row comes to rest, and where its actions stand for a given shift. The
 * row is 300 wide with 100 of actions on each side, unless a case changes that.
 */
import { expect, test } from 'vitest';
import { find_rest, place_action, type Row, type Side } from './swipe_places';

const row: Row = {
  state: 'closed',
  width: 300,
  leading: 100,
  trailing: 100,
  allowLeadingFullSwipe: true,
  allowTrailingFullSwipe: true,
};

// A shift of 210 at velocity 150 aims at 210 + 150 / 5 * 0.2 = 216, nearest to the full swipe at
// 300. It is neither as fast as 200 nor as far as 240, so the row only opens.
test.each<[name: string, shift: number, velocity: number, more: Partial<Row>, state: string]>([
  ['hardly moved', 40, 0, {}, 'closed'],
  ['over half of the actions', -60, 0, {}, 'open-right'],
  ['slowly, nearly across', 255, 0, {}, 'full-left'],
  ['slowly, over half of the row', 210, 150, {}, 'open-left'],
  ['fast, over half of the row', -210, -300, {}, 'full-right'],
  ['across, where only opening is allowed', 255, 0, { allowLeadingFullSwipe: false }, 'open-left'],
  ['from one open side towards the other', 90, 0, { state: 'open-right' }, 'closed'],
  ['towards a side without actions', 90, 0, { leading: 0 }, 'closed'],
  [
    'open, with actions as wide as the row',
    300,
    0,
    { leading: 300, allowLeadingFullSwipe: false },
    'open-left',
  ],
])('a row that is swiped %s', (_, shift, velocity, more, state) => {
  expect(find_rest(shift, velocity, { ...row, ...more }).state).toBe(state);
});

/**
 * With `full` at -1 no action belongs to a full swipe.
 */
const place = (side: Side, widths: number[], shift: number, expansion = 0, full = -1) =>
  widths.map((_, index) => {
    const action = { side, widths, index, isFullSwipeAction: index === full };
    const { offset, background } = place_action(action, shift, expansion);
    return [offset, background.width].map(Math.round);
  });

test('actions fan out as the row opens', () => {
  const widths = [60, 80, 100];
  expect(place('trailing', widths, -240)).toEqual([
    [0, 61],
    [60, 81],
    [140, 101],
  ]);
  // Half open, each offset is halved: the third action has 140 of 240 before it, and 140 / 240 *
  // 120 = 70.
  expect(place('trailing', widths, -120).map(([offset]) => offset)).toEqual([0, 30, 70]);
});

test('the action of a full swipe comes to cover its whole side', () => {
  expect(place('leading', [100, 80], 300, 1, 0)[0]).toEqual([0, 301]);
  expect(place('leading', [80], 50)).toEqual([[0, 51]]);
  // A single action moves on by what exceeds its width, 120 - 80 = 40, until the expansion takes
  // that back.
  expect(place('leading', [80], 120)).toEqual([[40, 121]]);
  expect(place('leading', [80], 300, 1)).toEqual([[0, 301]]);
});
