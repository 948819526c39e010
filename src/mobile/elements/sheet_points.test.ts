/*
 * Checks which points a sheet gets on a screen 800 high, and at which of them it opens. Each case
 * gives the sheet's own points, its default and the measured height of its content, where 0 means
 * not measured yet.
 */
import { expect, test } from 'vitest';
import type { SnapPoint } from '@/core/core_elements/shared/sheets';
import { get_sheet_points } from './sheet_points';

const point = (snap_layout: string, snap_value?: number): SnapPoint => ({
  snap_layout,
  snap_value,
});

/** Of a sheet on a screen with 800 points. */
test.each<[string, SnapPoint[], SnapPoint, fit: number, (string | number)[], index: number]>([
  ['opens at its default', [point('full')], point('medium'), 0, ['40%', '100%'], 0],
  ['sorts its points', [point('pixel', 700)], point('percent', 90), 0, [700, '90%'], 1],
  [
    'has no points that it can not take',
    [point('pixel', 900), point('percent', 101), point('percent'), point('wide', 3)],
    point('large'),
    0,
    ['92%'],
    0,
  ],
  ['takes one of its own in need', [point('pixel', 900)], point('percent', 120), 0, ['40%'], 0],
  ['opens lowest without its default', [point('full')], point('pixel', 801), 0, ['100%'], 0],
  ['waits for its content', [], point('fit_content'), 0, [1], 0],
  ['is as high as its content', [point('medium')], point('fit_content'), 200, [200, '40%'], 0],
  [
    'closes on its way down from more than its content',
    [point('fit_content')],
    point('medium'),
    500,
    [1, '40%', 500],
    1,
  ],
])('a sheet %s', (_, points, default_point, fit, snapPoints, index) => {
  // A leading 1 stands for closing only if other points follow; alone, it is content without a
  // height yet. In the last case 40% is 320, below the content's 500, so 1 goes in front and the
  // index moves from 0 to 1.
  expect(get_sheet_points(points, default_point, { height: 800, fit })).toMatchObject({
    snapPoints,
    index,
    first_closes: snapPoints[0] === 1 && snapPoints.length > 1,
  });
});
