import {
  array_to_static_list,
  cast_to_list,
  list_get_kestro_null,
} from '@/core/core_ktypes/utilities/list_utilities';
import type { KtypePlugin, KtypeProvider } from '@/lang/contracts/ktype';
import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';

/** Lists have no operators of their own yet. */
function create_list(item_id: string): KtypePlugin {
  const type = ktypes.get(item_id);
  return {
    display() {
      const item = type.display() ?? '';
      return `List of ${item}${item.endsWith('s') ? 'es' : 's'}`;
    },
    get_message_names: () => [],
    get_message: () => undefined,
    is_list: true,
    inner: () => type,
    equals: () => false,
    get_kestro_null: list_get_kestro_null,
    cast: (value) => cast_to_list(item_id, value),
    runmode_display: type.has_runmode_display()
      ? (value, context) => join(value, (item) => type.runmode_display(item, context))
      : null,
    debugging_display: type.has_debugging_display()
      ? (value) => join(value, (item) => type.debugging_display(item))
      : null,
    export_to_string: type.has_export_to_string()
      ? (value, options) => {
          const visited_field_types = new Set(options?.visited_field_types);
          const as_text = { ...options, always_return_text: true, visited_field_types };
          return join(value, (item) => type.export_to_string(item, as_text), ' , ');
        }
      : null,
    get_JS_object: (value) => items_of(value).map((item) => type.get_JS_object(item)),
    JS_to_kestro: (value) =>
      array_to_static_list(
        item_id,
        Array.from(value ?? []).map((item) => type.JS_to_kestro(item)),
      ),
    storable: false,
    bindable: false,
  };
}

function items_of(value: AuthorValue): AuthorValue[] {
  if (Array.isArray(value)) return value;
  return typeof value?.all === 'function' ? value.all() : [];
}

const join = (value: AuthorValue, show: (item: AuthorValue) => string, separator = ', ') =>
  items_of(value).map(show).join(separator);

const list: KtypeProvider = { get: create_list, list: () => undefined, display: () => 'list' };
export default list;
