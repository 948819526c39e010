import { beforeAll, expect, test, vi } from 'vitest';
import { register_style_property } from '@/core/style_properties';
import { appquery } from '@/lang/appquery';
import { open_world } from '../../test/world.ts';
import { definition } from './definition.ts';

vi.hoisted(() => vi.stubGlobal('window', {}));

beforeAll(() => {
  const fields = { text: { default: '' }, font_color: {}, font_size: {}, bgcolor: {} };
  open_world({ app: definition, definitions: { 'Element:Text': { field_names: fields } } });
  for (const name of ['font_color', 'font_size', 'bgcolor']) register_style_property(name);
});

test('the app opens on its first view and finds the other by name', () => {
  const first_view = appquery.page(appquery.get_public_setting('initial_mobile_view'));
  expect(first_view?.name()).toBe('Home');
  expect(first_view?.elements().id()).toEqual([
    'home_add',
    'home_greeting',
    'home_next',
    'home_pages',
    'home_width',
  ]);
  const view = appquery.get_mobile_view_by_name('Add a book');
  expect([view?.is_mobile(), view?.get_responsive_version()]).toEqual([true, 1]);
  expect(view?.get_custom_parameters()).toEqual([
    { param_id: 'genre', param_name: 'Genre', optional: true, ktype_id: 'option.genre' },
  ]);
});

test('the data type has fields of several kinds, and new books start with values', () => {
  const book = appquery.custom_type('book');
  expect(book?.fields().map((field) => field.ktype())).toEqual([
    'image',
    'boolean',
    'date',
    'option.genre',
    'number',
    'custom.book',
    'text',
    'list.text',
    'text',
  ]);
  const starting = book?.get_default_fields().filter((field) => 'default_val' in field);
  expect(starting?.map((field) => [field.name, field.default_val])).toEqual([
    ['finished_boolean', false],
    ['genre_option_genre', 'novel'],
    ['pages_number', 100],
  ]);
  expect(book?.privacy_role('owner').condition().type()).toBe('InjectedValue');
});

test('the option set tells the attributes of its options', () => {
  const novel = appquery.option_set('genre')?.value('novel');
  expect(novel?.display()).toBe('Novel');
  expect(novel?.attr('examples_list_text')).toEqual(['Emma', 'Middlemarch']);
});

test('a text takes its looks from its own values, its style and its states', () => {
  const greeting = appquery.element('home_greeting');
  expect(greeting?.get_styleable_static_property('font_size')).toBe(24);
  expect(greeting?.get_style()?.get_static_property('font_color')).toBe('#22333B');
  const [nobody] = greeting?.states() ?? [];
  expect(nobody?.get_name()).toBe('nobody is logged in');
  expect(nobody?.property_names()).toEqual(['text', 'font_color']);
  expect(nobody?.get_static_property('text')).toBe('Welcome!');
  expect(greeting?.property('text').is_static()).toBe(false);
});
