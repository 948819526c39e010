/*
 * Opens the example app without drawing it and asks the model about views, data types, options and
 * elements. `beforeAll` opens it once for all tests, which then only read, apart from the last
 * one, which opens an app of its own. The expected values are those written in the definition, so
 * a change there may need one here.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { get_element_autobind_type } from '@/core/autobind_type';
import { register_style_property } from '@/core/style_properties';
import { appquery } from '@/lang/appquery';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { open_world } from '../../test/world.ts';
import { definition } from './definition.ts';
import { labelled } from './parts/basics.ts';
import { in_order } from './stored_forms.ts';

// Hoisted, because imports run before other code of the module: what they load finds a `window`
// already.
vi.hoisted(() => vi.stubGlobal('window', {}));

beforeAll(() => {
  // Just the fields of a text that the tests below ask for.
  const fields = { text: { default: '' }, font_color: {}, font_size: {}, bgcolor: {} };
  open_world({ app: definition, definitions: { 'Element:Text': { field_names: fields } } });
  for (const name of ['font_color', 'font_size', 'bgcolor']) register_style_property(name);
});

test('the app opens on its first view and finds the others by name', () => {
  const first_view = appquery.page(appquery.get_public_setting('initial_mobile_view'));
  expect(first_view?.name()).toBe('Home');
  const view = appquery.get_mobile_view_by_name('Book');
  // The name "Book" is what is looked up here, not the id of the view.
  expect([view?.is_mobile(), view?.get_responsive_version()]).toEqual([true, 1]);
  expect(view?.get_custom_parameters()).toEqual([
    { param_id: 'book', param_name: 'Book', optional: null, ktype_id: 'custom.book' },
  ]);
});

test('the data type has fields of several kinds, and new books start with values', () => {
  const book = appquery.custom_type('book');
  const kinds = new Set(book?.fields().map((field) => field.ktype()));
  expect(kinds).toContain('option.genre');
  expect(kinds).toContain('list.text');
  // Fields without a default are left out. The rest come in the order of their names and not as
  // they were written, where `pages_number` stands before `page_number`.
  const starting = book?.get_default_fields().filter((field) => 'default_val' in field);
  expect(starting?.map((field) => [field.name, field.default_val])).toEqual([
    ['genre_option_genre', 'novel'],
    ['page_number', 0],
    ['pages_number', 100],
    ['state_option_state', 'to_read'],
  ]);
  expect(book?.privacy_role('owner').condition().type()).toBe('InjectedValue');
});

test('the option set tells the attributes of its options', () => {
  const novel = appquery.option_set('genre')?.value('novel');
  expect([novel?.display(), novel?.attr('cloth_text')]).toEqual(['Novel', '#6A2C55']);
});

test('a text takes its looks from its own values, its style and its states', () => {
  const greeting = appquery.element('home_greeting');
  expect(greeting?.get_styleable_static_property('font_color')).toBe('var(--color_soft_default)');
  expect(greeting?.get_styleable_static_property('font_size')).toBe(17);
  // The first state changes the text alone, so size and colour stay the same in it.
  const [nobody] = greeting?.states() ?? [];
  expect(nobody?.property_names()).toEqual(['text']);
  // The text is put together when it is shown, unlike the size and the colour above.
  expect(greeting?.property('text').is_static()).toBe(false);
});

test('an input under a label is saved in the thing around both', () => {
  const title = { type: 'Input', properties: { auto_binding: true, bind_field: 'title_text' } };
  // An input that is bound to a field needs to know the type of the thing, so `labelled` refuses
  // to build one without it.
  expect(() => labelled('title', 'Title', title)).toThrow('of which type');
  const form = { type: 'Group', properties: { group_type: 'custom.book' } };
  // With the type as last argument, the group around label and input hands on the book of `form`.
  const elements = { place: labelled('title', 'Title', title, undefined, 'custom.book') };
  const view = { id: 'view', type: 'Page', elements: in_order({ form: { ...form, elements } }) };
  // Nothing puts the example back after this, so tests that need it belong above.
  open_world({ app: { ...definition, mobile_views: { view } as never } });
  expect(get_element_autobind_type(appquery.element('title') as GenericElement)).toBe(
    'custom.book',
  );
  // This is how the input gets to the book: its group takes the thing of its own parent as source.
  expect(appquery.element('place')?.property('data_source').type()).toBe('ElementParent');
});
