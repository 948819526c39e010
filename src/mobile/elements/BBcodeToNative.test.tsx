// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { draw } from '../../../test/draw';

/**
 * Vitest lifts vi.mock above the imports, so the functions that its factory uses must be lifted as
 * well.
 */
const { canOpenURL, openURL } = vi.hoisted(() => ({
  canOpenURL: vi.fn(async () => true),
  openURL: vi.fn(async () => {}),
}));
// Each address counts as one that can be opened, so whether openURL is called depends on the
// component alone.
vi.mock('@/platform/links', () => ({ canOpenURL, openURL }));

import { open_world } from '../../../test/world';
import { BBcodeToNative } from './BBcodeToNative';

const location = {
  protocol: () => 'https:',
  get_server_base: () => 'https://shelf.example/',
  is_online: () => true,
};
open_world({ lib: { appname: () => 'shelf', location } });
const font = { fontFamily: 'Lato', fontWeight: '400', fontSize: 20 };
const show = (source: string) =>
  draw(<BBcodeToNative source={source} font={font} style={{ color: '#111111' }} />);

// Breaks between list items and right after a list vanish, as the blocks end their own lines.
// Within a line they stay: "a\n" followed by "\nb" in a tag keeps both.
test.each([
  ['Hello [b]world[/b]', 'Hello world'],
  ['notes [1], [sic] and [B]capitals[/B]', 'notes [1], [sic] and capitals'],
  ['an unknown [quote]pair[/quote]', 'an unknown '],
  ['[ul][li]one[/li]\n[li]two[/li][/ul]\nafter', '•one•twoafter'],
  ['[ol][li]one[/li][li]two[/li][/ol]', '1.one2.two'],
  ['a\n[b]\nb[/b]', 'a\n\nb'],
  ['[img][/img]', ''],
  ['', ''],
])('%j reads %j', async (source, expected) => {
  expect((await show(source)).text()).toBe(expected);
});

test('tags in thousands of tags stay as they are written', async () => {
  const nested = (tags: number) => `${'[b]'.repeat(tags)}x${'[/b]'.repeat(tags)}`;
  // Fifty pairs are read as tags and show no brackets; the other 4950 come out as text.
  expect((await show(nested(5000))).text()).toBe(nested(4950));
});

/** The innermost element that holds the text. */
const styles_of = (place: HTMLElement, text: string) => {
  // The query answers in document order, so among nested elements with the same text the last is
  // the innermost.
  const holders = [...place.querySelectorAll<HTMLElement>('*')].filter(
    (one) => one.textContent === text,
  );
  return holders.at(-1)?.style;
};

// With the font size of 20, raised letters get 20 × 0.7 = 14 and a line of 14 × 1.2 = 16.8. Size 9
// is not in the table, so it sets nothing and the "sub" in it still starts from 20.
test.each([
  ['[b]x[/b]', { fontWeight: '700' }],
  ['[b][i]x[/i][/b]', { fontWeight: '700', fontStyle: 'italic' }],
  ['[color=#ff0000]x[/color]', { color: 'rgba(255, 0, 0, 1.00)' }],
  ['[size=5]x[/size]', { fontSize: '22px', lineHeight: '26.4px' }],
  ['[size=9]x[/size]', { fontSize: '', lineHeight: '' }],
  ['[sup]x[/sup]', { fontSize: '14px', lineHeight: '16.8px' }],
  ['[size=9][sub]x[/sub][/size]', { fontSize: '14px' }],
])('%s has %j', async (source, expected) => {
  const { place } = await show(source);
  expect(styles_of(place, 'x')).toMatchObject(expected);
});

// The last two give no address: their text must show without the link role, and nothing may be
// opened.
test.each([
  ['[url=https://a.example/b nofollow=true]x[/url]', 'https://a.example/b'],
  ['[url]a.example[/url]', 'https://a.example'],
  ['[url=tel:123]x[/url]', 'tel:123'],
  ['[email]a@b.example[/email]', 'mailto:a@b.example'],
  ['[url= JavaScript:alert(1)//]x[/url]', undefined],
  ['[url=data:text/html,//x]x[/url]', undefined],
])('%s leads to %s', async (source, address) => {
  // The mock is shared by all cases, and would still hold the calls of the one before.
  openURL.mockClear();
  const { place } = await show(source);
  const link = place.querySelector<HTMLElement>('[role=link]');
  link?.click();
  // The component waits for canOpenURL first, so the call comes some time after the click.
  await expect.poll(() => openURL.mock.calls).toEqual(address ? [[address]] : []);
  expect(!!link).toBe(!!address);
});
