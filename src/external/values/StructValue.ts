/*
 * Turns a raw record from a service into an app object that carries its own values. `extract`
 * picks the declared fields and gives the record an id, and `convert_to_kestro_instance` then
 * converts the members and wraps them in a StaticObject, as a list when given an array. The id is
 * what equality rests on, so it has to survive each step between the two. Subclasses change single
 * steps by overriding the protected convert methods.
 */
import { Dynamic } from '@/db/values/Dynamic';
import { StaticObject } from '@/db/values/StaticObject';
import { SampleObject } from '@/db/values/samples';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import { is_list } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import { incremental_digest } from '@/u/shared/digest';
import { is_record, map_values } from '@/u/shared/k_object';
import {
  EMPTY_RAW_STRUCT_ID_ENDING,
  type ExternalField,
  type ExternalFields,
  ExternalValue,
  knows_empty_structs,
  type_of_field,
} from './ExternalValue';

interface Options {
  storable?: boolean;
  bindable?: boolean;
  is_lookup?: boolean;
}

/** A record as an outside service gives it. Two with the same fields are equal. */
export class StructValue extends ExternalValue {
  readonly human: string;
  readonly storable: boolean;
  readonly bindable: boolean;
  readonly is_lookup: boolean;
  /** The type knows no fields: its values stay as the service gave them. */
  readonly no_extract: boolean;

  constructor(human: string, fields?: ExternalValue['fields'], options: Options = {}) {
    super();
    this.human = human;
    this.fields = fields;
    // Only absent fields count. An empty object or a function is taken as a known set, and
    // extraction then goes ahead.
    this.no_extract = !fields;
    this.storable = options.storable ?? true;
    this.bindable = options.bindable ?? true;
    this.is_lookup = options.is_lookup ?? true;
  }

  display(): string {
    return this.human;
  }
  editable(): boolean {
    return false;
  }
  short_id(): string | undefined {
    return this.name;
  }
  override debugging_display(value?: AuthorValue): string {
    return `(Data with ID "${id_of(value)}" from an API)`;
  }
  /**
   * Only ids are compared. Without an id from the service, the id is a digest of the fields, which
   * makes equal contents equal records.
   */
  equals(a: AuthorValue, b: AuthorValue): boolean {
    return id_of(a) === id_of(b);
  }
  get_sample(): AuthorValue {
    return new SampleObject(this.full_name as string);
  }
  override get_basic_message(name: string, field: ExternalField): MessageSpec {
    return { ...super.get_basic_message(name, field), is_lookup: true };
  }

  extract(raw: AuthorValue): AuthorValue {
    // A string has no members to pick, so it is passed on whole even when fields are known.
    if (this.no_extract || typeof raw === 'string') return raw;
    const flat = this.flatten_raw(raw);
    if (!flat._id) {
      // A null reply flattens to {} and gets the ending, by which the emptiness messages recognise
      // it later. A reply of {} is truthy and gets only the digest, as does any reply on a runtime
      // version below 24.
      const ending = !raw && knows_empty_structs() ? EMPTY_RAW_STRUCT_ID_ENDING : '';
      flat._id = incremental_digest(flat) + ending;
    }
    return flat;
  }

  cast(value: AuthorValue): AuthorValue {
    // A Dynamic passes untouched. A plain record is wrapped, and anything else becomes null.
    if (value instanceof Dynamic) return value;
    return is_record(value) ? this.as_object(value) : null;
  }
  convert_to_kestro_instance(value: AuthorValue): AuthorValue {
    if (Array.isArray(value)) return this.as_list(value);
    if (!is_record(value)) return this.convert_other(value);
    const { _id } = value;
    // `_id` is usually no declared field, so convert_members would drop it and equality would be
    // lost. It is copied by hand, and left out when undefined.
    return this.as_object({ ...this.convert_members(value), ...(_id !== undefined && { _id }) });
  }
  protected convert_other(value: AuthorValue): AuthorValue {
    return this.cast(value);
  }
  protected convert_members(record: Record<string, AuthorValue>): Record<string, AuthorValue> {
    // Undeclared members are dropped. Declared ones that the record lacks stay absent, while one
    // that is present as null is still converted.
    const known = Object.entries(this._fields()).filter(([name]) => Object.hasOwn(record, name));
    return Object.fromEntries(
      known.map(([name, field]) => [name, this.convert_member(record[name], type_of_field(field))]),
    );
  }
  protected convert_member(value: AuthorValue, ktype_id: string): AuthorValue {
    const type = ktypes.get(ktype_id);
    // A list of records must go through the item type, so that each item's members are converted
    // too; other lists need only a cast.
    if (is_list(ktype_id)) {
      const items = type.inner()?.plugin;
      return items instanceof StructValue
        ? items.convert_to_kestro_instance(value)
        : type.cast(value);
    }
    const { plugin } = type;
    return plugin.convert_to_kestro_instance ? plugin.convert_to_kestro_instance(value) : value;
  }

  private as_list(items: AuthorValue[]): AuthorValue {
    const id = this.full_name as string;
    const { plugin } = ktypes.get(id);
    // An item that converts to null is kept as it came: a stray text in a list of records stays
    // that text, and the list keeps its length.
    const convert = (item: AuthorValue) => plugin.convert_to_kestro_instance?.(item) ?? item;
    return or_throw().db_instance().static_list(id, items.map(convert));
  }
  private as_object(record: Record<string, AuthorValue>): StaticObject {
    return new StaticObject(record, undefined, this.full_name);
  }

  // For plugin code.

  get_JS_object(value: AuthorValue): AuthorValue {
    if (!value) return null;
    // Accepts both an app object, opened by its raw(), and a plain record. The result has a key
    // for each declared field, even those the record lacks.
    const record = typeof value.raw === 'function' ? value.raw() : value;
    return map_values(this.own_fields(), (field, name) =>
      ktypes.get(type_of_field(field)).get_JS_object(record[name]),
    );
  }
  /**
   * Builds from the declared fields alone. A null record gives an object whose members are each
   * converted from undefined.
   */
  JS_to_kestro(record: AuthorValue): AuthorValue {
    return this.as_object(
      map_values(this.own_fields(), (field, name) =>
        ktypes.get(type_of_field(field)).JS_to_kestro(record?.[name]),
      ),
    );
  }
  private own_fields(): ExternalFields {
    return this._fields();
  }
}

/**
 * App objects offer `_id` as a method and extracted records as a plain property; null or undefined
 * gives undefined.
 */
const id_of = (value: AuthorValue): AuthorValue =>
  typeof value?._id === 'function' ? value._id() : value?._id;
