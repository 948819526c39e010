/*
 * Checks the rows, metadata and issues that the editor gives for elements of the built-in types.
 * Each test calls open(), which builds a small app around an editor host, and then reads elements
 * through find(). Rows count as shown only when their condition holds for the element, as fields()
 * also returns rows that are hidden at the moment. What a row does when used is read from told(),
 * the host's record of requests.
 */
import '@/mobile/prelude';
import { expect, test } from 'vitest';
import '@/core/core_elements';
import { evaluate_condition } from '@/client/debugger/evaluate_condition';
import { load_custom } from '@/core/core_elements/load_custom';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { or_throw } from '@/lib';
import { check_issues } from '../../../../example/page/editor/check_issues';
import { editor_host } from '../../../../test/editor_host';
import { open_world } from '../../../../test/world';
import { registered_elements } from './element_registry';

const element = (id: string, type: string, properties: object, ...elements: { id: string }[]) => ({
  id,
  type,
  properties,
  name: id,
  elements: Object.fromEntries(elements.map((one) => [one.id, one])),
});

function open(elements: { id: string }[] = []) {
  const host = editor_host();
  // Taking the entries reads every registered type, and that has each one built.
  const types = Object.entries(registered_elements);
  // Both views hold a text named after them, such as text_of_page, but the elements of a test go
  // only into the page.
  const view = (id: string, is_mobile_view: boolean) => ({
    ...element(
      id,
      'Page',
      { responsive_version: 1, container_layout: 'row' },
      element(`text_of_${id}`, 'Text', { is_visible: false }),
      ...(is_mobile_view ? [] : elements),
    ),
    is_mobile_view,
  });
  open_world({
    lib: { ...host.lib, appname: () => 'shop', load_custom },
    definitions: Object.fromEntries(types.map(([name, type]) => [`Element:${name}`, type])),
    app: {
      pages: { page: view('page', false) },
      mobile_views: { view: view('view', true) },
      element_definitions: {
        card: {
          ...element('card', 'CustomDefinition', {
            group_type: 'custom.book',
            parameters: { 0: { param_id: 'mood', param_name: 'Mood', editor_type: 'Checkbox' } },
          }),
        },
      },
      user_types: { book: { display: 'Book' }, poem: { display: 'Poem' } },
    },
  });
  const find = (id: string) => or_throw().app().element(id) as GenericElement;
  return { ...host, find };
}

const margins = ['margin_top', 'margin_bottom', 'margin_left', 'margin_right'];
const head = ['delete_element', 'select_parent', 'reveal_in_tree', 'lock_in_editor'];

test('every element has its head rows, margins and visibility; on phones a row has none above', () => {
  const { find, told } = open();
  const panel = (id: string) =>
    find(id)
      .fields()
      .filter((row) => evaluate_condition(row.condition, find(id)));
  const names = (id: string) => panel(id).map((row) => row.name);
  // The order matters here: toEqual compares the rows in the sequence in which the panel has them.
  const shared = [...head, 'switch_element', 'margin_label', ...margins];
  expect(names('text_of_page')).toEqual([...shared, 'is_visible', 'information']);
  expect(names('text_of_view')).toEqual([
    ...[...shared, 'disabled_margin_top', 'is_visible', 'information'],
  ]);
  // edit_controls leaves delete_element out for a 'Page', so element_rows makes no such row.
  expect(names('page')).not.toContain('delete_element');
  expect(Object.keys(find('text_of_page').get_field_metadata() ?? {})).toEqual([
    ...[...margins, 'is_visible'],
  ]);
  // The text has is_visible set to false, and its row on a phone speaks of the view instead of the
  // page. Switching the row to false tells the host keep_showing with the element's id.
  const visibility = find('text_of_view')._field_data('is_visible');
  expect(visibility?.caption).toBe('This element is visible on view load');
  visibility?.on_change?.(false);
  expect(told()).toEqual([['keep_showing', 'text_of_view']]);
});

/**
 * A search that finds poems. Given to an element whose group_type is custom.book, it makes the two
 * types disagree.
 */
const poems = { type: 'Search', properties: { type_to_find: 'custom.poem' } };

test('a panel has the rows that its type shares with others, and they see data of another type', () => {
  const books = { group_type: 'custom.book', data_source: poems };
  const { find, told } = open([
    element('shelf', 'RepeatingGroup', books),
    element('table', 'Table', { group_type: 'custom.poem', data_source: poems }),
    element('book', 'Group', { group_type: 'custom.book' }, element('title', 'Input', {})),
    element('door', 'Link', {}),
    element('card_of_poem', 'CustomElement', { custom_id: 'card', data_source: poems }),
    element('lost_card', 'CustomElement', { custom_id: 'lost' }),
  ]);
  // Taken out of every list below, so that only the rows particular to a type, or shared by a few,
  // are compared.
  const of_every_type = [...head, 'switch_element', 'margin_label', ...margins, 'is_visible'];
  const own_names = (id: string) =>
    find(id)
      .fields()
      .filter(({ condition }) => evaluate_condition(condition, find(id)))
      .map(({ name }) => name)
      .filter((name) => !of_every_type.includes(name));
  // card_of_poem gets param_mood from the parameter of the definition card. No definition is
  // called lost, so lost_card has no parameter rows, and overflow_scroll shows instead.
  expect(['shelf', 'book', 'title', 'door', 'card_of_poem', 'lost_card'].map(own_names)).toEqual([
    ['group_type', 'data_source'],
    ['group_type', 'data_source'],
    ['auto_binding', 'content_format', 'mandatory', 'disabled'],
    ['keep_current_page_params', 'add_parameters'],
    ['data_source', 'param_mood'],
    ['data_source', 'overflow_scroll'],
  ]);
  // The entries are cut to the first two, so this also holds group_type and data_source to the
  // front of the metadata.
  const metadata = Object.entries(find('shelf').get_field_metadata() ?? {});
  expect(metadata.slice(0, 2)).toMatchObject([
    ['group_type', {}],
    ['data_source', {}],
  ]);

  const messages = (id: string) => check_issues(find(id)).map(({ message }) => message);
  const wrong = (name: string) =>
    `${name}'s content type is book. The data you're setting now is type poem.`;
  // The shelf is typed as book while its search gives poems, which is one issue. The table has
  // poem on both sides and so has none.
  expect(messages('shelf')).toEqual([wrong('Shelf')]);
  expect(messages('table')).toEqual([]);
  // The setter changes the type to fit the data, not the data to fit the type: group_type becomes
  // custom.poem, followed by a commit.
  find('shelf')
    ._field_data('data_source')
    ?.value_setter?.property_modifier(find('shelf').property('data_source'));
  expect(told()).toEqual([
    ['set_property', 'shelf', 'group_type', 'custom.poem'],
    ['commit', 'shelf'],
  ]);
  find('lost_card')
    .fields()
    .find(({ name }) => name === 'delete_element')
    ?.click_cb?.();
  // The deletion stands first although two requests were recorded before it, so told() gives only
  // what came since it was last called.
  expect(told()[0]).toEqual(['delete', 'lost_card', { user_action: 'Delete Element Button' }]);
});
