/*
 * Rewrites snippets and then runs them, so that their results are compared and not just the text
 * that Babel writes. A second table holds code that must not be taken for misread.
 */
import { expect, test } from 'vitest';
import { for_phones, is_misread } from './phone_script';

/**
 * The parameter `x` is there to collide with a block's own `x`. The last brace needs its own line,
 * or the comment before it would swallow it.
 */
const in_function = (body: string) =>
  `return function (x) {${body}\n//# sourceURL=PLUGIN_stars.js\n}`;

test.each([
  [
    'const made = []; for (const x of [1, 2]) made.push(() => x); return made.map((f) => f())',
    [1, 2],
  ],
  [
    'const made = []; let i = 0;\nwhile (i < 2) { let y = i++; made.push({ get() { return y } }) }\nreturn made.map((one) => one.get())',
    [0, 1],
  ],
  ['for (let x = 0; x < 2; x++) { const f = () => x; if (f()) return [f(), "left"] }', [1, 'left']],
  ['for (const x of [1, 2]) { [3].map(() => x) } return x', 'given'],
  ['async function* f() { yield 1 } return typeof f().next', 'function'],
])('phones are given code without blocks and async generators: %s', (body, result) => {
  expect(is_misread(body)).toBe(true);
  const { prepareStackTrace } = Error;
  const made = for_phones(in_function(body));
  expect(Error.prepareStackTrace).toBe(prepareStackTrace);
  expect(made).not.toMatch(/\b(let|const)\b|async function\*/);
  expect(made).toContain('//# sourceURL=PLUGIN_stars.js');
  // The first call yields the wrapped function, the second runs it with `x` as 'given'.
  expect(new Function(made)()('given')).toEqual(result);
});

// In the first snippet the arrow stands before the loop, and only what follows a loop's start is
// searched; in the second, `for_all(` is no loop.
test.each([
  'const f = () => 1; for (const x of [1, 2]) { if (x) f(x) } do { f() } while (f() < 0)',
  'return list.map((item) => item.for_all(5))',
])('code that phones understand stays as it is: %s', (body) => {
  expect(is_misread(body)).toBe(false);
});
