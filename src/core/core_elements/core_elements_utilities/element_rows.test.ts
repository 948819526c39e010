import '@/mobile/prelude';
import { expect, test } from 'vitest';
import '@/core/core_elements';
import { evaluate_condition } from '@/client/debugger/evaluate_condition';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { or_throw } from '@/lib';
import { editor_host } from '../../../../test/editor_host';
import { open_world } from '../../../../test/world';
import { registered_elements } from './element_registry';

const element = (id: string, type: string, properties: object, ...elements: { id: string }[]) => ({
  ...{ id, type, properties, name: id },
  elements: Object.fromEntries(elements.map((one) => [one.id, one])),
});

function open() {
  const host = editor_host();
  const types = Object.entries(registered_elements);
  const view = (id: string, is_mobile_view: boolean) => ({
    ...element(
      id,
      'Page',
      { responsive_version: 1, container_layout: 'row' },
      element(`text_of_${id}`, 'Text', { is_visible: false }),
    ),
    is_mobile_view,
  });
  open_world({
    lib: { ...host.lib, appname: () => 'shop' },
    definitions: Object.fromEntries(types.map(([name, type]) => [`Element:${name}`, type])),
    app: {
      pages: { page: view('page', false) },
      mobile_views: { view: view('view', true) },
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
  const shared = [...head, 'switch_element', 'margin_label', ...margins];
  expect(names('text_of_page')).toEqual([...shared, 'is_visible', 'information']);
  expect(names('text_of_view')).toEqual([
    ...[...shared, 'disabled_margin_top', 'is_visible', 'information'],
  ]);
  expect(names('page')).not.toContain('delete_element');
  expect(Object.keys(find('text_of_page').get_field_metadata() ?? {})).toEqual([
    ...[...margins, 'is_visible'],
  ]);
  const visibility = find('text_of_view')._field_data('is_visible');
  expect(visibility?.caption).toBe('This element is visible on view load');
  visibility?.on_change?.(false);
  expect(told()).toEqual([['keep_showing', 'text_of_view']]);
});
