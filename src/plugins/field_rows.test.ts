/*
 * Declares one element type with a field for each way of choosing a control, plus an action, and
 * checks the rows and metadata that the editor gets. The property kind is set to text on the
 * placed element, and the declarations that refer to it must turn into that type.
 */
import '@/mobile/prelude';
import { expect, test } from 'vitest';
import '@/core/core_elements';
import type { AuthorValue } from '@/lang/contracts/values';
import { editor_host } from '../../test/editor_host.ts';
import { open_element } from '../../test/plugins.ts';

const field = (editor: string, more: object = {}) => ({
  name: editor,
  caption: `The ${editor}`,
  editor,
  ...more,
});

test("authors set up a plugin's elements and actions as its maker declared them", () => {
  const { plugin, element } = open_element(
    {
      display: 'Rating',
      fields: {
        full: field('StaticNumber', { value: 'number', in_style: true }),
        each: field('DynamicValue', { value: 'custom_data_kind', is_list: true, optional: true }),
        kind: field('custom_type', { value: 'text' }),
        part: field('custom_field_kind', { value: 'text' }),
        size: field('Dropdown', { value: 'text' }),
        note: field('Label'),
        pairs: field('key_value_list', { value: 'date' }),
        unnamed: { name: 'unnamed', editor: 'StaticText' },
      },
      actions: { turn: { caption: 'Turn', fields: { by: field('StaticNumber') } } },
      add_large_file_upload_properties: true,
    },
    { lib: { ...editor_host().lib, appname: () => 'shop' } },
    { kind: 'text' },
  );
  const { element: node } = element;
  // Leaves out the rows that the runtime adds to the plugin's own. unnamed has no caption and so
  // has no row.
  const declared = node
    .fields()
    .filter(({ name }) => name in (plugin.raw.plugin_elements?.stars?.fields ?? {}));
  // each is declared as custom_data_kind and as a list: kind holds text, so its type is list.text.
  expect(declared).toMatchObject([
    { name: 'full', editor: 'StaticNumber', in_style: true, ktype: 'number' },
    { name: 'each', editor: 'Basic', ktype: 'list.text', optional: true },
    { name: 'kind', editor: 'Dropdown' },
    { name: 'part', set: { set: 'CustomFields', given: [{ ktype_name: 'text' }] } },
    { name: 'size', set: { set: 'PluginChoices', given: [{ caption: 'The Dropdown' }] } },
    { name: 'note', editor: 'Label', label_text: 'The Label' },
    { name: 'pairs', editor: 'StaticList' },
  ]);
  const names = node.fields().map(({ name }) => name);
  // pairs is the last declared field with a row, so the upload rows must follow it directly.
  expect(names.slice(names.indexOf('pairs') + 1, names.indexOf('pairs') + 3)).toEqual([
    ...['max_size', 'file_upload_condition'],
  ]);
  // A label holds no value and so has no metadata.
  const { kind, each, note } = node.get_field_metadata() ?? {};
  expect([kind?.validate?.(node), each?.ktype_id, note]).toEqual([true, 'list.text', undefined]);

  const action: AuthorValue = {
    type: () => `${plugin.name}-turn`,
    get_static_property: () => null,
  };
  const { fields } = plugin.get_action(`${plugin.name}-turn`) ?? {};
  const [target, by] = fields?.(action) ?? [];
  expect(by).toMatchObject({ name: 'by', caption: 'The StaticNumber' });
  // The set shows what it was made with; the second argument is the test that decides which
  // elements the action may be aimed at.
  const [, is_offered] = ((target?.set ?? {}) as AuthorValue).given;
  expect([element.element.id(), 'nobody'].map(is_offered)).toEqual([true, false]);
});
