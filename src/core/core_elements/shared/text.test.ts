/*
 * Checks how bare web and mail addresses become BBCode links, which texts stay as they are, and
 * how computeText combines this with the switches of a text element. The small helpers at the top
 * write the expected markup and call replace_links_emails directly; only the tests of colors and
 * of whole elements open a view.
 */
import { expect, test } from 'vitest';
import type { ElementInstance } from '@/core/element_instance';
import { open_view } from '../../../../test/world';
import { computeText, replace_links_emails } from './text';

/**
 * Only run_mode is asked of the instance here. If it gave false, each text would come back
 * unchanged.
 */
const reader = { run_mode: () => true };
const link = (text: unknown, options = {}) => replace_links_emails(reader, { text, ...options });
const web = (address: string, target = address) => `[url=${target}]${address}[/url]`;
const mail = (address: string) => `[email=${address}]${address}[/email]`;

const site = 'https://x.example/a';
// Punctuation after an address stays outside the link, and so does a closing bracket whose partner
// stands before the address, while the pair in "_(b)" belongs to it. A file: address stays plain
// text. An opening url tag that is never closed doesn't keep later addresses from being linked.
test.each([
  [`See ${site}.`, `See ${web(site)}.`],
  [`${site}?! '${site}',`, `${web(site)}?! '${web(site)}',`],
  [`(${site}_(b)_c)`, `(${web(`${site}_(b)_c`)})`],
  [`(${site}_(b))`, `(${web(`${site}_(b)`)})`],
  ['www.x.example', web('www.x.example', 'http://www.x.example')],
  ['www.x.example?u=http://y', web('www.x.example?u=http://y', 'http://www.x.example?u=http://y')],
  ['ftp.x.example', web('ftp.x.example', 'http://ftp.x.example')],
  ['Https://X.example', web('Https://X.example')],
  ['ftp://x.example', web('ftp://x.example')],
  ['file://ann@x.example/www.y', 'file://ann@x.example/www.y'],
  ['https://...', 'https://...'],
  ['https://ann@x.example', web('https://ann@x.example')],
  ['Write to ann.b+c@mail.x.example.', `Write to ${mail('ann.b+c@mail.x.example')}.`],
  ['a@b@c.example, d@e, @f.example', `a@${mail('b@c.example')}, d@e, @f.example`],
  [`[b]${site}[/b]`, `[b]${web(site)}[/b]`],
  [`[see ${site}]`, `[see ${web(site)}]`],
  [`[url=${site}]x`, `[url=${site}]x`],
  [`[url=${site}]x ${site}`, `[url=${site}]x ${web(site)}`],
])('%j becomes %j', (text, linked) => expect(link(text)).toBe(linked));

// Addresses within the author's own url, email, img or video tags aren't linked a second time,
// also when the tag is in capitals. A lone closing tag keeps the address before it unlinked too.
test.each([
  '[email=ann@x.example]write[/email]',
  `[url=${site} nofollow=true]x[/url]`,
  `[url=${site}]see ${site} now[/url]`,
  `[URL]${site}[/URL]`,
  `[img]${site}.png[/img] [video]ann@x.example[/video]`,
  '[url=mailto:ann@x.example]ann@x.example[/url]',
  `${site}[/url]`,
])("the author's own %j stays", (text) => expect(link(text)).toBe(text));

test('links look as the author wants', () => {
  open_view({});
  const linked = web('www.x.example', 'http://www.x.example');
  const colored = (link_color: string) => link('www.x.example', { link_color });
  // The color tag holds a hex code without transparency, so the 0.5 is lost.
  expect(colored('rgba(255,0,0,0.5)')).toBe(`[color=#ff0000]${linked}[/color]`);
  expect(colored('var(--color_text_default)')).toBe(`[color=#091747]${linked}[/color]`);
  // A token that yields no color leaves the link without a color tag, rather than with a broken
  // one.
  expect(colored('var(--color_gone_default)')).toBe(linked);
  // Only web links carry nofollow; the email tag is the same with or without it.
  expect(link('a@b.example', { link_color: 'red', nofollow: true })).toBe(
    `[color=red]${mail('a@b.example')}[/color]`,
  );
  expect(link(site, { nofollow: true })).toBe(`[url=${site} nofollow=true]${site}[/url]`);
});

// The parts begin tags or addresses without completing them, which would make a search that starts
// over at each one take quadratic time. The result is ignored; only the time counts.
test.each(['a', '[url ', 'www.', 'http://a(', 'a@', 'a.', '[url]', '('])(
  'a long text full of %j takes no long time',
  (part) => void link(part.repeat(500_000)),
);

// With both switches on, a text that has markup of its own is shown as written, without links. A
// text without markup is then marked as interpreted even if no link was found, as "a" shows. The
// number 7 has to stay a number.
test.each([
  [{}, 'a [b]c[/b] www.x', 'a [b]c[/b] www.x', true],
  [{}, 'a www.x', 'a www.x', false],
  [{ recognize_links: true }, 'a www.x', `a ${web('www.x', 'http://www.x')}`, true],
  [{ recognize_links: true }, 'a', 'a', false],
  [{ recognize_links: true, no_bbcode: true }, 'a', 'a', true],
  [{ recognize_links: true, no_bbcode: true }, '[b]www.x', '[b]www.x', false],
  [{ no_bbcode: true }, '[b]www.x', '[b]www.x', false],
  [{ recognize_links: true }, 7, 7, false],
])(
  'an element with %j and the text %j shows %j, interpreted: %s',
  (switches, text, shown, is_interpreted) => {
    const field_names = {
      text: {},
      recognize_links: {},
      no_bbcode: {},
      link_color: {},
      nofollow: {},
    };
    const page = open_view(
      { t: { type: 'Text', properties: { text, ...switches } } },
      { definitions: { 'Element:Text': { field_names } } },
    );
    const instance = page.children[0] as ElementInstance;
    expect(computeText(instance, true)).toEqual({
      text: shown,
      apply_bbcode_transform: is_interpreted,
    });
  },
);
