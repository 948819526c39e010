/*
 * Checks is_out_of_sight on a made-up stack of routes, with the tab counted as open throughout, so
 * that what lies above the view decides alone.
 */
import { expect, test, vi } from 'vitest';

vi.mock('./navigationActions', () => ({ is_in_open_tab: () => true }));

import { is_out_of_sight } from './out_of_sight';

test.each([
  ['nothing', [], false],
  ['another view', ['StackNavigation'], true],
  ['a modal, which leaves a part of it to see', ['ModalNavigation'], false],
  ['a modal over another view', ['StackNavigation', 'ModalNavigation'], true],
])('whether somebody sees a view under %s', (_, above, is_hidden) => {
  // The view in question is the second route: the one under it must not count.
  const names = ['StackNavigation', 'StackNavigation', ...above];
  const routes = names.map((name, at) => ({ name, key: `${at}` }));
  const navigation = { getState: () => ({ routes }) };
  expect(is_out_of_sight(navigation as never, routes[1] as never)).toBe(is_hidden);
});
