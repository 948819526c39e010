/*
 * Checks what the editor shows for a property, and the widths of a container and its borders. A
 * small app with one text element is opened and shown for each case, and the functions are asked
 * about that instance or its element. No data is read for the dynamic parts: the sources here give
 * just a type and a description.
 */
import { expect, test, vi } from 'vitest';
import { open_world, show_element } from '../../../test/world';

vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));

import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { edit_eval, get_border_widths, get_container_width } from './element_edit_eval';

function show(stored: AuthorValue): ElementInstance {
  const elements = { e1: { id: 'e1', type: 'Text', ...stored } };
  const pages = { p1: { id: 'p1', name: 'p', type: 'Page', elements } };
  const author = { field_names: {}, get_ktype: () => 'text', display: () => "Book's author" };
  const app = open_world({
    app: { pages },
    definitions: {
      'Element:Text': { field_names: { text: { default: 'Text' } } },
      'Datasource:Author': author,
      'Datasource:Born': { ...author, get_ktype: () => 'date' },
    },
  });
  return show_element(app.element('e1') as GenericElement);
}

// The third row joins the fixed 'by ' to the source's description, giving "by Book's author". In
// the last row the source is of type date, which does not match text, so the result is null and
// not the default 'Text'.
test.each<[string, AuthorValue, AuthorValue]>([
  ['its default', {}, 'Text'],
  ['a fixed value', { text: 'Hello' }, 'Hello'],
  [
    'a description of what will be there',
    { text: { type: 'TextExpression', entries: ['by ', { type: 'Author' }] } },
    "by Book's author",
  ],
  ['nothing of what is no text', { text: { type: 'Born' } }, null],
])('the editor shows %s', (_, properties, shown) => {
  expect(edit_eval('text', show({ properties }))).toBe(shown);
});

test('the editor shows the last state that its author has switched on', () => {
  const states = { 0: { properties: { text: 'Old' } }, 1: { properties: { text: 'New' } } };
  const instance = show({ states });
  // Both states set the text but neither is switched on yet, so the default shows. Once the spy
  // reports both as on, the later one wins.
  const is_on = vi.spyOn(instance.element, 'is_on_edit_mode');
  expect(edit_eval('text', instance)).toBe('Text');
  is_on.mockReturnValue(true);
  expect(edit_eval('text', instance)).toBe('New');
});

test('a container has room between its borders', () => {
  // The shared width counts on both sides, 80 - 3 - 3 = 74, and the left width of 5 is ignored
  // until `four_border_style` is true.
  const lines = { width: 80, border_style: 'solid', border_width: 3, border_width_left: 5 };
  expect(get_container_width(show({ properties: lines }).element)).toBe(74);
  const properties = { ...lines, four_border_style: true, border_style_right: 'none' };
  const widths = { left: 5, right: 0, bottom: 0, top: 0 };
  expect(get_border_widths(show({ properties }).element)).toEqual(widths);
});
