import {
  get_auto_binding_field_names,
  get_file_upload_condition_field_name,
  get_max_file_size_field_name,
} from '@/core/core_elements/shared/inputs/fields';
import type { FieldRecord } from '@/lang/contracts/fields';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { PluginElementRecord, PluginField } from '@/lang/contracts/plugin_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import { kestro_null, list_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';

/** An element or an action, or what stands for one on the screen. */
export interface Owner {
  get_static_property(name: string): AuthorValue;
}

/** A list of whatever the value shows. */
const ANY_LIST = 'list*';
const ANY_BINDABLE_LIST = 'list*bindable';
export const is_any_list = (type: unknown): boolean =>
  type === ANY_LIST || type === ANY_BINDABLE_LIST;

/** The id of a data type, or what tells which types fit. */
export type DeclaredType = string | ((type: KtypeObject) => boolean);

const OF_TARGET = 'custom_data_element_';
const OF_OWNER = 'custom_data_';

const matchers = new Map<unknown, [single: DeclaredType, list: DeclaredType]>([
  ['_any_thing', [ktypes.any, ANY_LIST]],
  ['_any_thing_bindable', [ktypes.compound, ANY_BINDABLE_LIST]],
]);

/** The data type of a field or state; a property of its owner may hold it. */
export function get_ktype(
  owner: Owner,
  declared: string | null | undefined,
  is_list = false,
): DeclaredType {
  const type = declared ? look_up(owner, declared) : kestro_null;
  const matcher = matchers.get(type);
  if (matcher) return matcher[is_list ? 1 : 0];
  if (typeof type !== 'string') return kestro_null;
  return is_list ? list_type(type) : type;
}

function look_up(owner: Owner, declared: string): unknown {
  if (declared.startsWith(OF_TARGET)) {
    const target = or_throw().app().element(owner.get_static_property('element_id'));
    return target?.get_static_property(declared.slice(OF_TARGET.length));
  }
  return declared.startsWith(OF_OWNER)
    ? owner.get_static_property(declared.slice(OF_OWNER.length))
    : declared;
}

/** Their values need no expression. */
const PLAIN_EDITORS = ['StaticText', 'StaticNumber', 'Checkbox', 'Color', 'Dropdown', 'Image'];
const TYPES_WITH_DEFAULTS = ['text', 'number', 'boolean', 'image', 'file'];

export function property_uses_default(editor = '', declared = '', is_list = false): boolean {
  if (PLAIN_EDITORS.includes(editor)) return true;
  return editor !== 'key_value_list' && !is_list && TYPES_WITH_DEFAULTS.includes(declared);
}

type WithFields = Pick<
  PluginElementRecord,
  'fields' | 'support_autobinding' | 'autobinding_value' | 'add_large_file_upload_properties'
>;

/** Those that authors know of, by their ids. */
export const declared_fields = ({ fields }: Pick<WithFields, 'fields'>): [string, PluginField][] =>
  Object.entries(fields ?? {}).filter(([, { caption, editor }]) => caption && editor);

/** The fields of an element, of one of its actions or of an action of its own. */
export function get_field_names(
  record: WithFields,
  has_element_id = false,
): Record<string, FieldRecord> {
  return {
    ...(has_element_id && { element_id: {} }),
    ...Object.fromEntries(declared_fields(record).map(([id, field]) => [id, describe(field)])),
    ...(record.support_autobinding && record.autobinding_value && get_auto_binding_field_names()),
    ...(record.add_large_file_upload_properties && {
      ...get_max_file_size_field_name(),
      ...get_file_upload_condition_field_name(),
    }),
  };
}

function describe(field: PluginField): FieldRecord {
  const { editor = '', value, is_list, optional, in_style, default_val } = field;
  const has_default = default_val != null && property_uses_default(editor, value, is_list);
  const is_fixed =
    editor === 'custom_type' || editor === 'Label' || editor.startsWith('custom_field_');
  return {
    ...(optional && { optional: true }),
    ...(has_default && { default: default_val }),
    ...(is_fixed && { no_states: true }),
    ...(in_style && PLAIN_EDITORS.includes(editor) && { in_style: true }),
  };
}
