/*
 * Checks through the finished SVG that characters without a glyph leave no trace in the lettering.
 */
import { expect, test } from 'vitest';
import { draw_cover } from './covers.ts';

/**
 * Takes the outline data of the last path: after its closing no further quotation mark may follow,
 * which rules out the paths of the motif.
 */
const lettering = (title: string, author: string) =>
  / d="([^"]*)"\/>[^"]*$/.exec(draw_cover({ title, author, genre: 'novel' }))?.[1];

test('letters that the fonts lack are left out of a cover', () => {
  // Makes sure that there is an outline at all, so that the comparison below can't succeed with
  // two empty ones.
  expect(lettering('Emma', 'Jane Austen')).toMatch(/^M/);
  expect(lettering('📚 Emma 愛瑪', 'Jane 简 Austen')).toBe(lettering('Emma', 'Jane Austen'));
  // With nothing left to draw, the path stays but its data is empty.
  expect(lettering('愛瑪', '')).toBe('');
});
