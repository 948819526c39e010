/*
 * Serves the fields of records known by id from a cache, and calls the service when a field is not
 * there. A read looks in the cache first, then starts one fetch per id; the call reports its
 * records through `notify`, and the fetch's callback then settles the entry. Where a direct
 * `make_call` is available, the read asks the service at once and leaves the cache alone. Ids are
 * turned into strings on the way, as the cache keys and the set of running fetches rely on it.
 */
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import { get_current_eval_node } from '@/lang/evaluation/eval_node_state';
import { or_throw } from '@/lib';
import { warn } from '@/logger';
import { PromiseClass, WaitFor } from '@/u/shared/async/k_async';
import { run_outside } from '@/u/shared/async/reactive_state';
import { own } from '@/u/shared/k_object';
import type { ExternalCall } from '../ExternalCall';
import { same_user } from '../same_user';
import {
  api_value_clear,
  api_value_ensure_full,
  api_value_get,
  api_value_get_key,
  api_value_set,
} from './api_value_cache';
import { type ExternalField, ExternalValue } from './ExternalValue';

interface Options {
  human: string;
  /** The field that holds a record's id. */
  uid_field: string;
  /** Names the call that fetches one complete record. */
  build_call_from_uid(id: string): {
    name: string;
    prev?: AuthorValue;
    properties?: Record<string, AuthorValue>;
  };
  data_container?: string[];
  fields?: ExternalValue['fields'];
  /** Milliseconds for which a record counts as true. */
  cache_time?: number;
}

const CACHE_TIME = 120_000;
/** Milliseconds after which a fetch that has brought nothing is told to the log. */
const LATE = 29_000;

type Read = NonNullable<MessageSpec['fn']>;

/**
 * A record that lives at an outside service. The app holds its id alone, and reads the fields when it
 * needs them; calls that give records of the type fill the cache on the way.
 */
export class APIValue extends ExternalValue {
  readonly storable = true;
  readonly bindable = true;
  readonly human: string;
  readonly uid_field: string;
  readonly data_container?: string[];
  readonly cache_time: number;
  private readonly build_call_from_uid: Options['build_call_from_uid'];
  /** The ids whose records are on their way. */
  private readonly _is_executing = new Map<string, true>();

  constructor({
    human,
    uid_field,
    build_call_from_uid,
    data_container,
    fields,
    cache_time,
  }: Options) {
    super();
    this.human = human;
    this.uid_field = uid_field;
    this.build_call_from_uid = build_call_from_uid;
    this.data_container = data_container;
    this.fields = fields;
    this.cache_time = cache_time ?? CACHE_TIME;
  }

  display(): string {
    return this.human;
  }
  editable(): boolean {
    return false;
  }
  service(): AuthorValue {
    return this._service;
  }
  short_id(): string | undefined {
    return this.name;
  }
  override export_to_string(id?: AuthorValue): string {
    return `(Data with ID "${id}" from an API)`;
  }
  override debugging_display(id?: AuthorValue): string {
    return this.export_to_string(id);
  }
  /**
   * Compared as text, so the number 7 and the string '7' name the same record.
   */
  equals(a: AuthorValue, b: AuthorValue): boolean {
    return String(a) === String(b);
  }
  get_sample(): null {
    return null;
  }
  cast(value: AuthorValue): AuthorValue {
    return typeof value === 'number' ? String(value) : value;
  }
  get_JS_object(value: AuthorValue): AuthorValue {
    return value;
  }
  JS_to_kestro(value: AuthorValue): AuthorValue {
    return value;
  }
  extract(raw: AuthorValue): AuthorValue {
    return this.flatten_raw(raw);
  }
  /**
   * Only ids go into the app's values, not the records. A record without an id keeps its place in
   * the list as undefined.
   */
  convert_to_kestro_instance(item: AuthorValue): AuthorValue {
    if (!Array.isArray(item)) return this.id_in(item);
    const ids = item.map((one) => this.id_in(one));
    return or_throw()
      .db_instance()
      .static_list(this.full_name as string, ids);
  }
  /**
   * Only null and undefined count as no id; a numeric 0 becomes '0', which `notify` accepts.
   */
  private id_in(record: AuthorValue): string | undefined {
    const id = own<AuthorValue>(record, this.uid_field);
    return id == null ? undefined : String(id);
  }

  // Reading.

  override get_basic_message(name: string, field: ExternalField): MessageSpec {
    return {
      ...super.get_basic_message(name, field),
      fn: field.fn ?? this.lookup_fn(name),
      is_lookup: false,
    };
  }
  lookup_fn(field: string): Read {
    // The function below is called with the message as its `this`, for `ret_ktype`, so the type
    // needs a name of its own.
    const type = this;
    return function (instance, _arg, _properties, raw, context) {
      const cast = (value: AuthorValue) => this.ret_ktype(raw).cast(value);
      if (instance == null) return cast(null);
      const id = String(typeof instance._id === 'function' ? instance._id() : instance);
      // The id is already in hand, so reading it never costs a call.
      if (field === type.uid_field) return cast(id);
      if (or_throw().make_call) return cast(own(type.ask_for(id, raw, context), field));
      const name = type.full_name as string;
      const known = api_value_get(name, id);
      // A partial record answers only for the fields it has: with {id, name} known, `name` is
      // served and `email` goes on to a fetch. A complete record answers for a missing field too,
      // with an empty value.
      if (known?.data && (field in known.data || !known.partial)) return cast(known.data[field]);
      run_outside(() => type.execute_my_call(id, raw, context));
      return cast(api_value_ensure_full(name, id)?.data?.[field]);
    };
  }

  /** For the app's server: the record as the service tells it now. */
  private ask_for(id: string, raw: AuthorValue, context: AuthorValue): AuthorValue {
    const { name, prev, properties = {} } = this.build_call_from_uid(id);
    const call = this._service?.get_call(name);
    const told: AuthorValue = call?.execute(prev, properties, null, raw, context);
    // The call may give one record or a list; flat() makes both a list, from which the record with
    // the wanted id is picked.
    return [told].flat().find((record) => this.id_in(record) === id);
  }
  /** Fetches the complete record, unless it is on its way. */
  execute_my_call(id: string, raw: AuthorValue, context: AuthorValue): null {
    // Several fields of one record are often read together; the first read starts the fetch and
    // the others find it running.
    if (this._is_executing.has(id)) return null;
    this._is_executing.set(id, true);
    const type_name = this.full_name as string;
    const { name: call_name, prev, properties = {} } = this.build_call_from_uid(id);

    // Filled in by the callback, so that a late warning shows null while the call has not come
    // back, and its outcome if it has.
    let _returned: { error?: unknown; value?: AuthorValue } | null = null;
    const warning = setTimeout(() => {
      const { human } = this;
      warn('APIValue took too long too load', { uid: id, _returned, call_name, human });
    }, LATE);
    WaitFor(api_value_get_key(type_name, id), () => clearTimeout(warning));

    const call_location = { current_eval_node: get_current_eval_node(), _raw: raw };
    // Remembers the user at the start, so that a reply which arrives after a change of user is
    // cleared from the cache instead of kept.
    const is_same_user = same_user();
    new PromiseClass<AuthorValue>(() =>
      this._service
        ?.get_call(call_name)
        ?.execute_async(prev, properties, null, call_location, context),
    ).callback((error, value) => {
      _returned = { error, value };
      // Taken off before the outcome is handled, whichever it is, so that a failed fetch does not
      // block the next one for this id.
      this._is_executing.delete(id);
      if (!is_same_user()) api_value_clear(type_name, id);
      else if (error != null) this.keep(id, { err: error });
      else this.complete(id);
    });
    return null;
  }
  /** The call has told of the record by `notify`. A field that it has not told, the record lacks. */
  private complete(id: string): void {
    const type_name = this.full_name as string;
    if (api_value_get_key(type_name, id).is_turned()) return;
    // Stores what is known without the `partial` mark, so a field still absent reads as empty and
    // does not start another fetch. If nothing was told, {} stands for a complete record with no
    // fields.
    this.keep(id, { data: api_value_get(type_name, id)?.data ?? {} });
  }
  /**
   * Passes a moment, not a duration: by default an entry written at 1,000,000 ms carries
   * 1,120,000. Errors get the same span as data.
   */
  private keep(id: string, entry: Parameters<typeof api_value_set>[2]): void {
    api_value_set(this.full_name as string, id, entry, Date.now() + this.cache_time);
  }

  // What calls tell.

  notify(record: AuthorValue, { invalidate, partial }: ExternalCall): void {
    const id = this.id_in(record);
    if (!id) return;
    // A call that invalidates drops the entry and does not store the record it brought, so the
    // next read has to fetch.
    if (invalidate) api_value_clear(this.full_name as string, id);
    else this.keep(id, { data: record, ...(partial && { partial }) });
  }
  /** What an action has changed is read anew. */
  notify_server_action(outcome: AuthorValue, _call?: ExternalCall): void {
    const items = typeof outcome?.all === 'function' ? outcome.all() : [outcome];
    for (const item of items) {
      // Only bare ids are acted on; a whole record or null is passed over. The number 7 clears the
      // entry '7'.
      if (typeof item !== 'string' && typeof item !== 'number') continue;
      api_value_clear(this.full_name as string, String(item));
    }
  }
}
