/*
 * Turns the declared fields of a plugin's elements and actions into rows for the editor's panels
 * and into metadata about their types. Both start from declared_fields, so a field without a
 * caption or an editor is in neither. control picks the editor of a row, and get_ktype resolves a
 * type that a property of the owner may hold. Elements can add rows for binding and file upload,
 * styles don't, and element actions put a field for the target element first.
 */
import { EditorType } from '@/constants/editor_types';
import {
  get_element_id_field,
  get_element_id_field_metadata,
} from '@/core/core_actions/utilities/element_field';
import {
  get_binding_properties,
  get_file_upload_condition_property,
  get_max_file_size_property,
} from '@/core/shared_fields';
import * as shared from '@/core/shared_fields_metadata';
import { displayableInListKtypes } from '@/editor/dropdown_sets';
import { editor_lib } from '@/editor/host';
import { appquery } from '@/lang/appquery';
import type { EditorField, EditorKind, FieldsMetadata } from '@/lang/contracts/fields';
import type { PluginElementRecord, PluginField } from '@/lang/contracts/plugin_definition';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Style } from '@/lang/elements/Style';
import { list_type } from '@/lang/ktype_ids';
import { isListableKtype } from '@/lang/ktype_predicates';
import { is } from '@/lang/nodes';
import type { Action } from '@/lang/workflow/Action';
import { type DeclaredType, declared_fields, get_ktype, type Owner } from './fields';

/* How the editor's panels offer the fields that a plugin's elements and actions declare. */

const kinds: readonly string[] = Object.values(EditorType);
const is_kind = (editor: string): editor is EditorKind => kinds.includes(editor);

/**
 * A type may also be a function that tests types. That has no id, and the row or metadata then
 * goes without one.
 */
const type_id = (type: DeclaredType): string | undefined =>
  typeof type === 'string' ? type : undefined;

const OF_FIELD = 'custom_field_';

/** By the editors that the runtime tells apart; all others take what their names say, or an expression. */
function control(owner: Owner, field: PluginField): Partial<EditorField> {
  const { editor = '', caption, value, is_list } = field;
  const { get_set } = editor_lib().sets;
  const ktype = type_id(get_ktype(owner, value, is_list));
  if (editor === 'Label') return { editor: EditorType.Label, label_text: caption };
  if (editor === 'custom_type') {
    return { editor: EditorType.Dropdown, set: displayableInListKtypes() };
  }
  if (editor.startsWith(OF_FIELD)) {
    // For custom_field_kind this reads the property kind, whose value names the type that the set
    // of fields is made for.
    const ktype_name = owner.get_static_property(editor.slice(OF_FIELD.length));
    const set = new (get_set('CustomFields'))({ ktype_name, field_kind: 'writeable' });
    return { editor: EditorType.Dropdown, set };
  }
  if (editor === 'key_value_list') {
    // Only the value takes the declared type; a key is plain text.
    const parts = [
      { name: 'key', caption: 'Key', editor: EditorType.StaticText },
      { name: 'value', caption: 'Value', editor: EditorType.Basic, ktype },
    ];
    return { editor: EditorType.StaticList, has_rows: true, sub_properties: () => parts };
  }
  // Has to come before the check below, which would give a Dropdown without its set of choices.
  if (editor === EditorType.Dropdown) {
    return { editor, set: new (get_set('PluginChoices'))(field) };
  }
  // A name that isn't among the editor types, such as DynamicValue, becomes Basic and keeps the
  // declared type.
  return is_kind(editor) ? { editor, ktype } : { editor: EditorType.Basic, ktype };
}

type WithFields = Pick<PluginElementRecord, 'fields'>;

export const plugin_rows = (owner: Owner, record: WithFields): EditorField[] =>
  declared_fields(record).map(([name, field]) => ({
    name,
    caption: field.caption,
    optional: !!field.optional,
    in_style: !!field.in_style,
    ...control(owner, field),
  }));

export const plugin_metadata = (owner: Owner, record: WithFields): FieldsMetadata =>
  Object.fromEntries(
    declared_fields(record).flatMap(
      ([name, { caption = '', editor, value, is_list, optional }]) => {
        if (editor === 'Label') return [];
        const names_type = editor === 'custom_type';
        // The value of a custom_type field is the name of a type, so it is text whatever the
        // record declares.
        const ktype_id = names_type ? 'text' : type_id(get_ktype(owner, value, is_list));
        const validate = (node: Owner) => isListableKtype(node.get_static_property(name));
        return [[name, { caption, ktype_id, optional, ...(names_type && { validate }) }]];
      },
    ),
  );

/** A style has only what may stand in styles. */
export function plugin_element_rows(
  node: GenericElement | Style,
  record: PluginElementRecord,
): EditorField[] {
  const rows = plugin_rows(node, record);
  // Binding and upload rows are for elements, so a style stops here with the fields marked
  // in_style.
  if (!is_element(node)) return rows.filter(({ in_style }) => in_style);
  return [
    ...rows,
    ...(binds(record) ? get_binding_properties(node, bindable_types(record)) : []),
    ...(record.add_large_file_upload_properties
      ? [...get_max_file_size_property(), ...get_file_upload_condition_property()]
      : []),
  ];
}

export function plugin_element_metadata(
  node: GenericElement | Style,
  record: PluginElementRecord,
): FieldsMetadata {
  const metadata = plugin_metadata(node, record);
  // Unlike the rows, these aren't narrowed to in_style for a style; only the extras are left out.
  if (!is_element(node)) return metadata;
  // A condition that isn't met spreads a falsy value, which adds nothing. Where names are equal,
  // the later entries replace those of a declared field.
  return {
    ...metadata,
    ...(binds(record) && shared.get_binding_properties(node, () => bindable_types(record))),
    ...(record.add_large_file_upload_properties && {
      ...shared.get_max_file_size_property(),
      ...shared.get_file_upload_condition_property(),
    }),
  };
}

const is_element = (node: GenericElement | Style): node is GenericElement =>
  is(node, 'GenericElement');

/**
 * The same two conditions as in get_field_names, so names, rows and metadata agree on whether
 * there are binding fields.
 */
const binds = ({ support_autobinding, autobinding_value }: PluginElementRecord) =>
  !!support_autobinding && !!autobinding_value;
/**
 * One entry: text gives text, or list.text when the record says that it is a list.
 */
const bindable_types = ({ autobinding_value = '', autobinding_is_list }: PluginElementRecord) => [
  autobinding_is_list ? list_type(autobinding_value) : autobinding_value,
];

/** Of an action that only the elements of one type have. */
export const element_action_rows = (
  action: Action,
  element_record: PluginElementRecord,
  record: WithFields,
): EditorField[] => [
  get_element_id_field(
    action,
    undefined,
    (id) => appquery.element(id)?.E._plugin_element_raw === element_record,
  ),
  ...plugin_rows(action, record),
];

/**
 * Holds the target element's entry as well, to go with the row that element_action_rows puts
 * first.
 */
export const element_action_metadata = (action: Action, record: WithFields): FieldsMetadata => ({
  ...get_element_id_field_metadata(action),
  ...plugin_metadata(action, record),
});
