/*
 * Checks how style values turn into text: which numbers gain px, what rules a key and a record
 * give, and what a node still writes inline beside its stylesheet. The rule text is compared
 * character for character, so spaces and line ends count.
 */
import { expect, test } from 'vitest';
import { fixValue, toClass, toClassDef } from './css_text';
import { ComponentStyle } from './properties';

test('numbers are pixels, but where CSS takes them as they are', () => {
  const plain = ['z-index', 'line-height', 'opacity', 'flex', 'flex-grow', 'font-weight', 'order'];
  expect(plain.map((name) => fixValue(name, 5))).toEqual(plain.map(() => 5));
  const lengths = ['width', 'flex-basis', 'margin-top', 'border-width', 'row-gap'];
  expect(lengths.map((name) => fixValue(name, 5))).toEqual(lengths.map(() => '5px'));
});

test('the rules of an element', () => {
  expect(toClass('1aB')).toBe('a1aaB');
  // The empty color leaves no declaration, and display comes out reversed, with grid last, where
  // it wins.
  const style = { width: 10, opacity: 0.5, color: '', display: ['grid', 'block'] };
  expect(toClassDef('bTx1', style, { ' img': { 'object-fit': 'cover' } })).toBe(
    `.k-root .kestro-element.baTx1 {
  width: 10px;
  opacity: 0.5;
  display: block;
  display: grid;
}
.k-root .baTx1 img {
  object-fit: cover;
}
`,
  );
});

test('a node says only what the stylesheet does not', () => {
  const live = { color: 'red', width: 10, opacity: null };
  const inline = (notInStylesheet: boolean) =>
    new ComponentStyle(() => live, { notInStylesheet, noWaitVisible: true }).createClientWatcher(
      { run_mode: () => false } as never,
      { color: 'red', width: 20, opacity: 1 },
      () => true,
    )();
  // Color matches the stylesheet and is dropped; opacity is null where the stylesheet says 1, so
  // only unset can undo it.
  expect(inline(false)).toEqual({ width: '10px', opacity: 'unset' });
  expect(inline(true)).toEqual({ color: 'red', width: '10px' });
});
