/*
 * Checks that a pattern and its rewritten form match the same pieces of one text, which needs an
 * engine that reads modifiers itself.
 */
import { expect, test } from 'vitest';
import { without_modifiers } from './pattern_modifiers';

const text = 'Tea, TEA\nand tea-time:\ta (b) Äpfel, äpfel. T-3 [x] aa Aa';

test.each([
  '(?i:tea)',
  '(?i:t)ea',
  '(?i:[s-u]e[^b])',
  '(?i:ä(?-i:pf)EL)|T-\\d',
  '(?i:\\bA\\b|a(a))\\1?',
  '(?i:(?<first>t)E)\\k<first>?',
  '(?m:^and|time:$)|^tea',
  '(?s:a.a)|TEA.and',
  '(?im:^AND (?:TEA)(?=-))',
  '[(?i:x)]',
  '\\(?b\\)',
])('%s finds the same without modifiers', (pattern) => {
  const plain = without_modifiers(pattern);
  // Classes are cut out first, since "[(?i:x)]" holds those signs as plain characters.
  expect(plain.replace(/\[.*?\]/g, '')).not.toMatch(/\(\?[ims-]+:/);
  expect(text.match(new RegExp(plain, 'g'))).toEqual(text.match(new RegExp(pattern, 'g')));
});
