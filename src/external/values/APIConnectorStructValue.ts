/*
 * Turns the reply of an API connector call into a record of the declared fields, and does the same
 * for records nested in it. Extraction comes first and fails with an error for the owner when a
 * nested type is gone; conversion to app values comes later and only logs that case, keeping the
 * value as it is.
 */
import { IGNORE_FIELD } from '@/constants/apiconnectorbase';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue } from '@/lang/contracts/values';
import { is_list } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { owner_error } from '@/logger';
import { OwnerError } from '@/u/shared/errors';
import { is_record } from '@/u/shared/k_object';
import { type ExternalField, type ExternalFields, read_field } from './ExternalValue';
import { StructValue } from './StructValue';

const body_raw_text: ExternalField = {
  caption: 'raw body text',
  ret_ktype: 'text',
  // An absent body gives undefined, which flatten_raw then drops. A text body comes out with JSON
  // quotes around it.
  extract: ({ body }) => (body === undefined ? undefined : JSON.stringify(body)),
};

/** A record that a call of the API connector, or of a plugin's API, gives. */
export class APIConnectorStructValue extends StructValue {
  /** Begins the names of fields, not those of the service's own members. */
  private readonly key_prefix: string;

  constructor(
    human: string,
    fields: ExternalFields | undefined,
    options?: ConstructorParameters<typeof StructValue>[2],
    key_prefix = '',
  ) {
    // The raw body is spread last, so it wins over a declared field of that name. It also means
    // that fields are never absent, so `no_extract` is false even for a call that declares none.
    super(human, { ...fields, body_raw_text }, options);
    this.key_prefix = key_prefix;
  }

  override get_message_names(): string[] {
    const fields = Object.entries(this._fields());
    return fields.flatMap(([name, { ret_ktype }]) => (ret_ktype === IGNORE_FIELD ? [] : [name]));
  }
  override export_to_string(): string {
    return '(data from API connector)';
  }

  override flatten_raw(raw: AuthorValue): Record<string, AuthorValue> {
    if (!raw) return {};
    const entries = Object.entries(this._fields()).flatMap(([name, field]) => {
      // With the prefix "p_", the field "p_title" is read from ["title"], but keeps "p_title" as
      // its key in the result.
      const path = field.path ?? [name.replace(this.key_prefix, '')];
      const value = read_field(raw, field, path);
      if (value == null || typeof value === 'function') return [];
      return [[name, field.ret_ktype ? this.extract_member(value, field.ret_ktype) : value]];
    });
    return Object.fromEntries(entries);
  }
  /** Records within the record have types, and ids, of their own. */
  private extract_member(given: AuthorValue, ktype_id: string): AuthorValue {
    const type = find_type(ktype_id);
    const is_array = is_list(ktype_id);
    // A list type accepts a lone item, so {a: 1} is extracted as [{a: 1}].
    const value = is_array ? in_list(given) : given;
    const one = is_array ? type?.inner() : type;
    if (!one || one.is_missing()) {
      throw new OwnerError('Issue with call', {
        display: `Issue with the call ${this.display()}. Please initialize it again`,
        is_for_owner: true,
      });
    }
    const extract = (item: AuthorValue) => (one.plugin.extract ? one.plugin.extract(item) : item);
    return is_array ? value.map(extract) : extract(value);
  }

  /**
   * The base class would cast a value that is no record to null; here a text such as 'ok'
   * survives.
   */
  protected override convert_other(value: AuthorValue): AuthorValue {
    return value;
  }
  protected override convert_member(value: AuthorValue, ktype_id: string): AuthorValue {
    const type = find_type(ktype_id);
    if (!type) {
      owner_error('Missing API connector response type data', {
        display: `Cannot properly interpret response from API call ${this.display()}, please reinitialize the call`,
      });
      return value;
    }
    // Lists of records go through the item type, which converts each member; other lists are cast
    // whole. A value that is not an array falls through to the list type's own conversion.
    if (is_list(ktype_id) && Array.isArray(value)) {
      const items = type.inner()?.plugin;
      return items instanceof APIConnectorStructValue
        ? items.convert_to_kestro_instance(value)
        : type.cast(value);
    }
    return type.plugin.convert_to_kestro_instance?.(value) ?? value;
  }
}

/** XML does not tell a single item from a list of one, and neither do many services. */
function in_list(value: AuthorValue): AuthorValue[] {
  if (Array.isArray(value)) return value;
  // An empty element may arrive as '' or {}, and both mean no items, not one empty item.
  const is_nothing = value === '' || (is_record(value) && Object.keys(value).length === 0);
  return is_nothing ? [] : [value];
}

/** Nothing when the app doesn't have the type any more. */
function find_type(ktype_id: string): KtypeObject | undefined {
  try {
    const type = ktypes.get(ktype_id);
    return type.is_missing() ? undefined : type;
  } catch {
    return undefined;
  }
}
