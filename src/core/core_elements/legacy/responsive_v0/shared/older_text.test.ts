/*
 * Checks how addresses in plain text become link markup, and that the search stays quick on long
 * input.
 */
import { expect, test, vi } from 'vitest';

// Imports run before the other statements of a module, so only a hoisted call can provide the
// window in time for them.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));

import { recognize_links } from './older_text';

test.each([
  ['see www.a.test.', {}, 'see [url=http://www.a.test]www.a.test[/url].'],
  ['https://a.test/b_(c)', {}, '[url=https://a.test/b_(c)]https://a.test/b_(c)[/url]'],
  ['me@a.test', {}, '[email=me@a.test]me@a.test[/email]'],
  [
    'to a@a.test,b@b.test',
    {},
    'to [email=a@a.test]a@a.test[/email],[email=b@b.test]b@b.test[/email]',
  ],
  [
    'www.a.test',
    { nofollow: true, link_color: 'rgba(255, 0, 0, 1)' },
    '[color=#ff0000][url=http://www.a.test nofollow=true]www.a.test[/url][/color]',
  ],
])('%s', (text, options, marked_up) => {
  // Lower case, so that the letters of a hex colour may come in either case.
  expect(recognize_links(text, options).toLowerCase()).toBe(marked_up);
});

test('a long text without blanks takes no long time', () => {
  const text = 'a'.repeat(300_000);
  expect(recognize_links(text, {})).toBe(text);
});
