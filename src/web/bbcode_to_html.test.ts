/*
 * Runs texts through bbcode_to_html and compares the markup as a string. One table pins the exact
 * output of well-formed tags, another holds hostile input against a pattern of permitted markup.
 */
import { expect, test, vi } from 'vitest';
import { open_world } from '../../test/world';
import { bbcode_to_html } from './bbcode_to_html';

// Vitest lifts this above the imports, so the converter's modules already load with the empty
// offer_family.
vi.mock('./fonts', () => ({ offer_family() {} }));
open_world({ lib: { appname: () => 'small', location: { protocol: () => 'https:' } } });

// Line breaks are kept here, so a missing one was dropped by the blocks: the list takes its li
// nodes alone, the item loses its last break, and the text after hr loses its first.
test.each([
  ['[b]bold[/b] and [i]slanted[/i]', '<b>bold</b> and <i>slanted</i>'],
  ['[color=#6A2C55]c[/color]', '<span style="color: #6A2C55">c</span>'],
  ['[size=3]s[/size]', '<span style="font-size: 16px; line-height: 1.2">s</span>'],
  ['[url=x.example nofollow=true]x[/url]', '<a href="https://x.example" rel="nofollow">x</a>'],
  ['[email]a@x.example[/email]', '<a href="mailto:a@x.example">a@x.example</a>'],
  ['[ul][li]one[/li]\n[li]two\n[/li][/ul]', '<ul><li>one</li><li>two</li></ul>'],
  ['a[hr]\nb', 'a<hr>b'],
  [
    '[img=10x20]https://x.example/a.png[/img]',
    '<img src="https://x.example/a.png" alt="" width="10" height="20">',
  ],
  ['Notes [1] & <more>', 'Notes [1] &amp; &lt;more&gt;'],
])('%j becomes %j', (text, html) => expect(bbcode_to_html(text, true)).toBe(html));

test('line breaks are written out where the page does not show them', () => {
  expect(bbcode_to_html('a\nb')).toBe('a<br>b');
});

/** Whatever somebody writes, only these tags come out, with these attributes. */
const harmless =
  /^(?:[^<>]|<\/?(?:b|i|div|li)>|<(?:span|div) style="[^"<>]*">|<a href="(?:https?:|mailto:)[^"<>]*">|<img src="https:[^"<>]*" alt="">|<\/(?:span|a)>)*$/;

// The pattern has no rel, width or height, so a case with nofollow=true or a sized image would
// fail though harmless.
test.each([
  '<script>alert(1)</script>',
  '[b]<img src=x onerror=alert(1)>[/b]',
  '[url=javascript:alert(1)]x[/url]',
  '[url= java\tscript:alert(1)]x[/url]',
  '[url=https://x" onclick="alert(1)]x[/url]',
  '[url=https://x"onclick="alert(1)]x[/url]',
  '[img]https://x.example/"onerror="alert(1)[/img]',
  '[color=red;background:url(https://spy.example)]x[/color]',
  '[color=red" onclick="alert(1)]x[/color]',
  '[font=a";background:url(https://spy.example);"]x[/font]',
  '[center onclick=alert(1)]x[/center]',
  '[li]<svg onload=alert(1)>[/li]',
  '[script]alert(1)[/script]',
])('%j runs no code', (text) => {
  const html = bbcode_to_html(text, true);
  expect(html).toMatch(harmless);
  // The pattern accepts any style without quotes or angle brackets, so an address loaded from a
  // style has to be looked for separately.
  expect(html).not.toMatch(/<[^>]*url\(/);
});
