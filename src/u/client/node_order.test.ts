// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { put_in_order } from './node_order';

/**
 * Joins the ids of all the children into one word, so that an order can be compared at a glance.
 */
const read = (parent: Element) => [...parent.children].map(({ id }) => id).join('');

// The number is the exact count of moves. For 'cabde' it is 2: 'c' has the focus and must stay, so
// 'a' and 'b' go behind it.
test.each([
  ['one joins at the top', 'abcdex', 'xabcde', 1],
  ['the first goes to the end', 'abcde', 'bcdea', 1],
  ['one goes past the one with the focus', 'abcde', 'acdbe', 1],
  ['the one with the focus goes up', 'abcde', 'cabde', 2],
  ['all turn', 'abcde', 'edcba', 4],
  ['nothing', 'abcde', 'abcde', 0],
])('%s: few are moved, and not the one with the focus', (_name, before, after, most) => {
  const parent = document.createElement('div');
  // Others stand around them.
  parent.innerHTML = `<p id="<"></p>${[...before].map((id) => `<button id="${id}"></button>`).join('')}<p id=">"></p>`;
  // An element can take the focus only once it is in the document.
  document.body.replaceChildren(parent);
  const nodes = [...after].map((id) => document.getElementById(id) as HTMLElement);
  document.getElementById('c')?.focus();
  const moved = vi.spyOn(parent, 'insertBefore');
  // The result tells whether anything was moved, and the outer two must still stand at the ends.
  expect([put_in_order(nodes), read(parent)]).toEqual([most > 0, `<${after}>`]);
  expect(moved.mock.calls.length).toBe(most);
  expect(moved.mock.calls.map(([node]) => (node as Element).id)).not.toContain('c');
});
