import * as common from '@/core/core_ktypes/utilities/common_messages';
import {
  build_is_contained_by_list,
  build_is_not_contained_by_list,
} from '@/core/core_ktypes/utilities/list_utilities';
import type { KtypePlugin } from '@/lang/contracts/ktype';
import type { MessageSpec } from '@/lang/contracts/message';
import type { Service } from '@/lang/contracts/service';
import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import { get_plugin } from '@/services/shared/plugin_getter';
import { extract_from_object, own } from '@/u/shared/k_object';
import { toTitleCase } from '@/u/shared/k_string';
import { make_call_fn } from '../make_call_fn';

/** One field of a data type that an outside service brings. */
export interface ExternalField {
  caption?: string;
  ret_ktype?: string;
  /** The name that older definitions use for it. */
  ret_value?: string;
  /** Leads to the value within what the service sent; the field's name when absent. */
  path?: string[];
  /** Works the value out of all that the service sent. */
  extract?(raw: AuthorValue): AuthorValue;
  /** The value is all that the service sent. */
  no_key?: boolean;
  post_call_processing?(value: AuthorValue, raw: AuthorValue): AuthorValue;
  cast_on_fetch?: boolean;
  /** "plugin.call": another call gives the value. */
  call?: string;
  fields?: AuthorValue;
  field_names?: MessageSpec['field_names'];
  spot_data?: string;
  description_for_sliding_palette?: AuthorValue;
  fn?: MessageSpec['fn'];
}
export type ExternalFields = Record<string, ExternalField>;

/** Ends the id of a value that was made from nothing. */
export const EMPTY_RAW_STRUCT_ID_ENDING = '__kestro_originally_empty';
/** From this runtime version on, such values are empty. */
const VERSION_EMPTY_STRUCTS = 24;
export const knows_empty_structs = (): boolean =>
  or_throw().kestro_version() >= VERSION_EMPTY_STRUCTS;

const is_originally_empty = (value: AuthorValue): boolean =>
  typeof value?._id === 'function' &&
  knows_empty_structs() &&
  String(value._id()).endsWith(EMPTY_RAW_STRUCT_ID_ENDING);

export const type_of_field = ({ ret_ktype, ret_value }: ExternalField): string =>
  ret_ktype ?? ret_value ?? 'text';

/** A data type whose values come from an outside service. */
export abstract class ExternalValue implements KtypePlugin {
  fields?: ExternalFields | (() => ExternalFields | undefined);
  no_special_messages?: boolean;

  // Set by the service that owns the type.
  name?: string;
  full_name?: string;
  _service?: Service;

  abstract display(): string;

  _fields(): ExternalFields {
    return (typeof this.fields === 'function' ? this.fields() : this.fields) ?? {};
  }
  is_missing(): boolean {
    return false;
  }
  get_kestro_null(): AuthorValue {
    return null;
  }
  export_to_string(_value?: AuthorValue): string {
    return '(Data from an API)';
  }
  debugging_display(_value?: AuthorValue): string {
    return '(Data from an API)';
  }

  /** The fields that have a value, of what the service sent. */
  flatten_raw(raw: AuthorValue): Record<string, AuthorValue> {
    if (!raw) return {};
    const entries = Object.entries(this._fields()).map(([name, field]) => {
      const found = read_field(raw, field, field.path ?? [name]);
      const is_cast = field.cast_on_fetch && found != null;
      return [name, is_cast ? ktypes.get(type_of_field(field)).cast(found) : found];
    });
    return Object.fromEntries(entries.filter(([, value]) => value != null));
  }

  get_message_names({ exclude_special_messages = false } = {}): string[] {
    const special = exclude_special_messages ? [] : Object.keys(this.get_special_messages());
    return [...new Set([...Object.keys(this._fields()), ...special])];
  }
  get_message(name: string): MessageSpec | null | undefined {
    const field = own(this._fields(), name);
    if (!field) return own(this.get_special_messages(), name);
    return field.call ? call_message(field.call) : this.get_basic_message(name, field);
  }
  get_basic_message(name: string, field: ExternalField): MessageSpec {
    const { fields, field_names, spot_data, description_for_sliding_palette } = field;
    return {
      description: `'s ${field.caption ?? toTitleCase(name)}`,
      section: 'Data Fields',
      ret_ktype: type_of_field(field),
      fields,
      field_names,
      spot_data,
      description_for_sliding_palette,
    };
  }
  get_special_messages(): Record<string, MessageSpec> {
    if (this.no_special_messages) return {};
    const is_empty = (value: AuthorValue) =>
      value == null || value === '' || is_originally_empty(value);
    const id = this.full_name ?? '';
    return {
      kestro_is_empty: { ...common.is_empty(), fn: is_empty },
      kestro_is_not_empty: { ...common.is_not_empty(), fn: (value) => !is_empty(value) },
      is_contained_by_list: build_is_contained_by_list(id),
      is_not_contained_by_list: build_is_not_contained_by_list(id),
    };
  }
}

export function read_field(raw: AuthorValue, field: ExternalField, path: string[]): AuthorValue {
  const { extract, no_key, post_call_processing } = field;
  const value = extract ? extract(raw) : no_key ? raw : extract_from_object(raw, path);
  return post_call_processing ? post_call_processing(value, raw) : value;
}

function call_message(name: string): MessageSpec | undefined {
  const [plugin_id = '', call_name] = name.split('.');
  const call = get_plugin(plugin_id)?.get_call(call_name);
  return (
    call && {
      description: '',
      section: 'Data Fields',
      ret_ktype: call.get_ktype_id(),
      fn: make_call_fn(call),
      ...(call.field_names && { field_names: call.field_names }),
    }
  );
}
