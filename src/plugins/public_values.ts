import { guess_type } from '@/core/core_ktypes/utilities/guess_type';
import { color_property_to_rgba } from '@/lang/color_tokens';
import type { PluginField } from '@/lang/contracts/plugin_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import { is_list, is_option_set, list_element_type, list_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { can_use_message } from '@/services/shared/plugin_getter';
import { UnexpectedError } from '@/u/shared/errors';
import { type DeclaredType, get_ktype, is_any_list, type Owner } from './fields';

export { can_use_message };

/** What plugin code gets as plain values; but users are things. */
export const PREDEFINED_KTYPE_TYPES = [
  ...['text', 'number', 'number_range', 'boolean', 'image', 'file'],
  ...['geographic_address', 'date', 'date_range', 'user'],
];

/** How values travel to the code of server actions. Null for code that runs here. */
type ServerForm = { fix_server_dates: boolean } | null;

/** A thing or an API's record, as plugin code sees it. Its fields are read one by one. */
interface PublicThing {
  get(field_name: string): AuthorValue;
  listProperties(): string[];
  /** Gives the thing to the runtime alone. */
  __original(): AuthorValue;
}

/** The names of what plugin code may read of a value of the type. */
export const get_ListProperties = (ktype_id: string): string[] =>
  ktypes
    .get(ktype_id)
    .get_messages()
    .map((message) => message.name())
    .filter((name) => can_use_message(ktype_id, name));

/** The value in the form that plugin code is given. What is still loading is waited for as in all reads. */
export function get_public_value(
  value: AuthorValue,
  type: DeclaredType,
  server: ServerForm = null,
): AuthorValue {
  if (value == null) return null;
  if (is_any_list(type)) return any_list(value, server);
  const ktype_id = typeof type === 'string' ? type : guess_type(value);
  if (!ktype_id) return null;
  if (PREDEFINED_KTYPE_TYPES.includes(ktype_id) && ktype_id !== 'user') {
    const times = server?.fix_server_dates ? dates_for_server.get(ktype_id) : undefined;
    return times ? times(value) : ktypes.get(ktype_id).get_JS_object(value);
  }
  if (server) return for_server(value, ktype_id, server);
  return is_list(ktype_id) ? public_list(value, ktype_id) : public_thing(value, ktype_id);
}

function any_list(value: AuthorValue, server: ServerForm): AuthorValue {
  const items: AuthorValue[] = value.all?.() ?? [];
  if (!items.length) return server ? { list: true, val: [] } : { length: () => 0, get: () => [] };
  const type = guess_type(items.find((item) => item != null));
  return type ? get_public_value(value, list_type(type), server) : null;
}

const time = (value: AuthorValue) => new Date(value).getTime();
const dates_for_server = new Map<string, (value: AuthorValue) => object>([
  ['date', (value) => ({ date: true, val: time(value) })],
  ['date_range', (range) => ({ date_range: true, val: Array.from(range, time) })],
]);

function for_server(value: AuthorValue, ktype_id: string, server: ServerForm): AuthorValue {
  if (is_list(ktype_id)) {
    const item_type = list_element_type(ktype_id);
    const items: AuthorValue[] = value.all();
    return { list: true, val: items.map((item) => get_public_value(item, item_type, server)) };
  }
  const val = ktypes.get(ktype_id).get_JS_object(value);
  return is_option_set(ktype_id) ? val : { object: true, type: ktype_id, val };
}

function public_list(list: AuthorValue, ktype_id: string) {
  const item_type = list_element_type(ktype_id);
  return {
    length: (): number => list.length(),
    get(start: number, length: number): AuthorValue[] {
      if (start == null) throw new UnexpectedError(`Invalid from: ${start}`);
      if (length == null) throw new UnexpectedError(`Invalid from: ${length}`);
      const items: AuthorValue[] = list.get_children(start, length);
      return items.map((item) => get_public_value(item, item_type));
    },
  };
}

let is_unwrapping = false;

const public_thing = (thing: AuthorValue, ktype_id: string): PublicThing => ({
  get(field_name) {
    if (!field_name) throw new UnexpectedError(`Invalid fieldName: ${field_name}`);
    if (!can_use_message(ktype_id, field_name)) {
      throw new UnexpectedError(`This fieldName does not exist: ${field_name}`);
    }
    const message = ktypes.get(ktype_id).get_message(field_name);
    return get_public_value(message.evaluate(thing), message.ret_ktype_id());
  },
  listProperties: () => get_ListProperties(ktype_id),
  __original() {
    if (!is_unwrapping) throw new UnexpectedError('Forbidden function');
    return thing;
  },
});

export const is_public_thing = (value: AuthorValue): boolean =>
  typeof value?.__original === 'function';

/** What stands behind a value that plugin code was given, if anything does. */
export function get_original(value: AuthorValue): AuthorValue {
  is_unwrapping = true;
  try {
    return value?.__original?.();
  } finally {
    is_unwrapping = false;
  }
}

type FieldType = Pick<PluginField, 'editor' | 'value' | 'is_list'>;
const OF_FIELD = 'custom_field_';

/** The evaluated value of a field, as code is given it. Some editors store what only they can read. */
export function get_property_public_value(
  value: AuthorValue,
  owner: Owner,
  { editor = '', value: declared, is_list: is_a_list }: FieldType,
  server: ServerForm = null,
): AuthorValue {
  if (!declared) return editor === 'Color' ? color_property_to_rgba(value) : value;
  if (editor === 'custom_type') return value ? ktypes.get(value).display() : null;
  if (editor === 'key_value_list') {
    // The entries are the evaluated property itself, which others read after this.
    return Object.values<AuthorValue>(value ?? {}).map(({ action: _, ...entry }) => ({
      ...entry,
      value: get_public_value(entry.value, declared, server),
    }));
  }
  if (editor.startsWith(OF_FIELD)) {
    const type = owner.get_static_property(editor.slice(OF_FIELD.length));
    const field = ktypes.get(type).get_message(value);
    return field.is_not_found() ? null : field.name();
  }
  return get_public_value(value, get_ktype(owner, declared, is_a_list), server);
}

/** What the code of an action is given of its evaluated properties, by the names of the fields. */
export const get_action_properties_with_custom_keys = (
  action: Owner,
  properties: Record<string, AuthorValue>,
  fields: Readonly<Record<string, PluginField>> = {},
  server: ServerForm = null,
): Record<string, AuthorValue> =>
  Object.fromEntries(
    Object.entries(fields).map(([id, field]) => [
      field.name,
      get_property_public_value(properties[id], action, field, server),
    ]),
  );
