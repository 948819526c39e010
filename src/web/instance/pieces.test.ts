/*
 * Checks that one child that throws costs a long page only itself: the other 199 of 200 are shown,
 * the error is told once, and the page still counts as whole.
 */
import { createRoot } from 'solid-js';
import { expect, test, vi } from 'vitest';
import * as logger from '@/logger';
import { Pieces } from './pieces';
import type { WebElementInstance } from './WebElementInstance';

test('a long page goes on behind an element that can not be drawn', () => {
  const told = vi.spyOn(logger, 'owner_error').mockReturnValue();
  const child = (at: number) => ({
    element: {
      id: () => `part ${at}`,
      get_name: () => `Part ${at}`,
      added_to_container: () => true,
    },
    // Each child thus counts as one, so begin takes parts 0 to 99 and the broken one falls to
    // draw_rest.
    total_descendants: () => 0,
    start_draw_tree() {
      if (at === 150) throw new Error('It is broken');
    },
  });
  const children = Array.from({ length: 200 }, (_, at) => child(at));
  const pieces = new Pieces({ children } as unknown as WebElementInstance);
  const drawn = createRoot(() => pieces.begin((one) => one.element.id()));
  pieces.draw_rest();
  expect(drawn()).toHaveLength(199);
  expect(pieces.is_whole.is_turned()).toBe(true);
  expect(told).toHaveBeenCalledOnce();
});
