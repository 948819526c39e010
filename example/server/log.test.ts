import { expect, test } from 'vitest';
import { printable } from './log.ts';

test('what clients have logged gives the terminal no orders', () => {
  expect(printable('\x1b]0;title\x07\n\tline\r\x9b2J')).toBe(
    '\uFFFD]0;title\uFFFD\n\tline\uFFFD\uFFFD2J',
  );
});
