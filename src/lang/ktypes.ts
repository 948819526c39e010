/*
 * Turns type ids into type objects and runs the operators those types define. `get` finds a
 * definition in the registries and wraps it in a Ktype, which forwards to the plugin and supplies
 * a fallback for what the plugin leaves out. A Ktype hands out Messages, and a Message computes a
 * value or reads a stored field, then casts it with its return type. Messages refer to types by id
 * and resolve them through `get` when asked, so types may refer to each other freely, but the
 * registries must be filled before the first lookup.
 */
import { MISSING_PLUGIN } from '@/constants/missing_plugin';
import { plugins, providers } from '@/core/core_ktypes/registry';
import Lib from '@/lib';
import { UnexpectedError } from '@/u/shared/errors';
import { get_or_make } from '@/u/shared/get_or_make';
import { own } from '@/u/shared/k_object';
import { is_edit_mode } from '@/u/shared/run_environment';
import type { EvalContext } from './contracts/context';
import type { FieldRecord } from './contracts/fields';
import type { ExportOptions, KtypeObject, KtypePlugin } from './contracts/ktype';
import type { MessageSpec, Message as MessageType } from './contracts/message';
import type { AuthorValue, StoredJSON } from './contracts/values';
import { is_list, kestro_null, list_element_type } from './ktype_ids';

export { is_custom_type, is_option_set } from './ktype_ids';

type Properties = Record<string, AuthorValue>;
/**
 * A pattern is an id, a type standing for its id, or a test such as `compound` or `any`.
 */
type Pattern = string | KtypeObject | ((type: KtypeObject) => boolean);

/**
 * The data type of an id. An id that its namespace does not know gives a type whose `is_missing`
 * answers true; a simple name or a namespace that nobody registered is an error.
 */
export function get(id: string | KtypeObject | null | undefined): KtypeObject {
  if (!id) return new Ktype('');
  if (typeof id !== 'string') return id;
  const known = types_of_app();
  const type = known?.get(id) ?? make(id);
  // A missing type is not kept, so its namespace is asked again next time and may know the id by
  // then.
  if (!type.is_missing()) known?.set(id, type);
  return type;
}

/** Types hang on the app's definition, which changes in the editor only. */
const types_by_app = new WeakMap<object, Map<string, KtypeObject>>();

/**
 * Gives nothing in the editor or without an app. Each `get` then makes a new object, so compare
 * types by id and not by identity.
 */
function types_of_app(): Map<string, KtypeObject> | undefined {
  const app = is_edit_mode() ? undefined : Lib()?.app?.();
  return app && get_or_make(types_by_app, app, () => new Map());
}

/**
 * Splits at the first dot only: 'list.list.colour' asks the 'list' provider for 'list.colour'. A
 * provider that returns nothing leads to a missing type, while an unregistered name throws.
 */
function make(id: string): KtypeObject {
  const dot = id.indexOf('.');
  if (dot < 0) {
    const entry = plugins.get(id) ?? not_found(id);
    return new Ktype(id, typeof entry === 'function' ? entry() : entry);
  }
  const provider = providers.get(id.slice(0, dot)) ?? not_found(id);
  return new Ktype(id, provider.get(id.slice(dot + 1)));
}

function not_found(id: string): never {
  throw new UnexpectedError(`${MISSING_PLUGIN} ${id}`, { ktype_id: id });
}

/** All simple types, or all types of a namespace. */
export function list(kind?: string): KtypeObject[] {
  // An empty `kind` lists the simple types, just like none.
  if (kind) {
    const provider = providers.get(kind) ?? not_found(kind);
    return (provider.list() ?? []).map((rest) => get(`${kind}.${rest}`));
  }
  // `dont_list` counts on definitions that are functions; a plain plugin object is listed
  // regardless.
  return plugins
    .entries()
    .filter(([, entry]) => !(typeof entry === 'function' && entry.dont_list))
    .map(([name]) => get(name));
}

export const get_display_for_ktype = (id: string) => get(id).display();

/** Matches the types of things. */
export const compound = (type: KtypeObject) => !!type.plugin.bindable;
/** Matches every type. */
export const any = (_type: KtypeObject) => true;

/** The types of what lies at both ends of a range. */
const range_ends = new Map([
  ['date_range', 'date'],
  ['number_range', 'number'],
]);

/**
 * One shared object that is_missing recognises by identity, so a copy of it would pass for a known
 * type.
 */
const missing: KtypePlugin = {
  get_message_names: () => [],
  get_message: () => undefined,
  display: () => 'missing type',
  runmode_display: null,
};

class Ktype implements KtypeObject {
  readonly _id: string;
  readonly plugin: KtypePlugin;
  private messages: Map<string, Message> | undefined;

  constructor(id: string, plugin?: KtypePlugin | null) {
    this._id = id;
    this.plugin = plugin ?? missing;
  }

  id() {
    return this._id;
  }
  is_missing() {
    return this.plugin === missing;
  }
  display() {
    return this.plugin.display();
  }
  /**
   * An empty display falls back to the id as well, so an issue can still name the type.
   */
  display_for_issue() {
    return this.display() || this._id;
  }

  runmode_display(value: AuthorValue, context?: EvalContext) {
    return this.plugin.runmode_display?.(value, context) ?? null;
  }
  has_runmode_display() {
    return !!this.plugin.runmode_display;
  }
  export_to_string(value: AuthorValue, options?: ExportOptions) {
    return this.plugin.export_to_string?.(value, options) ?? null;
  }
  has_export_to_string() {
    return !!this.plugin.export_to_string;
  }
  debugging_display(value: AuthorValue) {
    return this.plugin.debugging_display?.(value) ?? null;
  }
  has_debugging_display() {
    return !!this.plugin.debugging_display;
  }

  /** A type that can't cast keeps the value: a value without a known type must survive. */
  cast(value: AuthorValue) {
    return this.plugin.cast ? this.plugin.cast(value) : value;
  }
  equals(a: AuthorValue, b: AuthorValue) {
    return this.plugin.equals ? this.plugin.equals(a, b) : a === b;
  }
  get_sample() {
    return this.plugin.get_sample?.() ?? null;
  }
  get_kestro_null() {
    return this.plugin.get_kestro_null?.() ?? null;
  }
  /**
   * Without a parser of its own the type casts the text, and without a cast either the text comes
   * back unchanged.
   */
  from_human(text: string) {
    return this.plugin.from_human ? this.plugin.from_human(text) : this.cast(text);
  }
  get_JS_object(value: AuthorValue) {
    return this.plugin.get_JS_object ? this.plugin.get_JS_object(value) : value;
  }
  JS_to_kestro(value: AuthorValue) {
    return this.plugin.JS_to_kestro ? this.plugin.JS_to_kestro(value) : value;
  }
  can_JS_to_kestro() {
    return !!this.plugin.JS_to_kestro;
  }

  /**
   * Always gives a Message, so callers check is_not_found and not for null. Found ones are kept on
   * this type and stay the same object for as long as the type does.
   */
  get_message(name: string): Message {
    const known = this.messages?.get(name);
    if (known) return known;
    const message = new Message(name, this.plugin.get_message(name), this._id);
    // Unknown names are not kept: the plugin is asked again each time, and the map holds real
    // operators only.
    if (message.is_not_found()) return message;
    this.messages ??= new Map();
    this.messages.set(name, message);
    return message;
  }
  /**
   * With `only_columns`, what remains are operators that read a stored field and whose return type
   * can be exported as text.
   */
  get_messages(only_columns = false): Message[] {
    const messages = this.plugin.get_message_names().map((name) => this.get_message(name));
    if (!only_columns) return messages;
    return messages.filter(
      (message) => message.is_lookup() && message.ret_ktype().has_export_to_string(),
    );
  }

  custom_type() {
    return this.plugin.custom_type?.() ?? null;
  }
  option_set() {
    return this.plugin.option_set?.() ?? null;
  }
  is_list() {
    return !!this.plugin.is_list;
  }
  inner() {
    return this.plugin.inner?.() ?? null;
  }
  is_range() {
    return range_ends.has(this._id);
  }
  /**
   * Ranges have no `inner` of their own here: 'date_range' gives the 'date' type, and other types
   * give their inner type or null.
   */
  inner_including_ranges() {
    const ends = range_ends.get(this._id);
    return ends ? get(ends) : this.inner();
  }

  /**
   * Not symmetric: this type's synonyms are consulted, never those of the pattern. A type that
   * lists 'shade' matches 'shade', which says nothing about the reverse.
   */
  matches(pattern: Pattern): boolean {
    if (typeof pattern === 'function') return pattern(this);
    const id = typeof pattern === 'string' ? pattern : pattern.id();
    if (id === this._id || this.plugin.synonyms?.includes(id)) return true;
    // A list answers to what its items answer to.
    return is_list(id) && !!this.inner()?.matches(list_element_type(id));
  }

  storable() {
    return !!this.plugin.storable;
  }
  can_sort() {
    return !!this.plugin.can_sort;
  }
  is_aggregate() {
    return !!this.plugin.is_aggregate;
  }
}

/**
 * One operator of a type. The functions of its spec are called with the message as `this`, so they
 * can use its methods, for example to ask for the null of the return type. Without a spec it still
 * answers: the description is empty, the return type is the null type and evaluation starts from
 * null.
 */
export class Message implements MessageType {
  readonly spec: MessageSpec | undefined;
  private readonly message_name: string;
  private readonly owner_id: string;

  constructor(name: string, spec: MessageSpec | null | undefined, owner_id: string) {
    this.message_name = name;
    this.spec = spec ?? undefined;
    this.owner_id = owner_id;
  }

  name() {
    return this.message_name;
  }
  /**
   * Looked up by id at each call, so outside an app's kept types this may be a different object
   * from the type that made the message.
   */
  owner() {
    return get(this.owner_id);
  }
  is_not_found() {
    return !this.spec;
  }

  /** With `options` true the words name the field by itself: "Creation Date", not "'s Creation Date". */
  description(node?: AuthorValue, options?: AuthorValue): string {
    const description = this.spec?.description ?? '';
    const text =
      typeof description === 'function' ? description.call(this, node, options) : description;
    // Only a literal true strips the words, since `options` can also carry other values meant for
    // the description function.
    return options === true ? text.replace(/^'s /, '') : text;
  }

  /**
   * Never null: a spec without a return type, or a function that gives none for this node, falls
   * back to the null type.
   */
  ret_ktype(raw?: StoredJSON): KtypeObject {
    const type = this.spec?.ret_ktype;
    return get((typeof type === 'function' ? type.call(this, raw) : type) ?? kestro_null);
  }
  ret_ktype_id(raw?: StoredJSON) {
    return this.ret_ktype(raw).id();
  }
  ret_ktype_null(raw?: StoredJSON) {
    return this.ret_ktype(raw).get_kestro_null();
  }
  /**
   * Null means that the operator declares no argument type; unlike the return type, this has no
   * fallback.
   */
  arg_ktype() {
    return this.spec?.arg_ktype ? get(this.spec.arg_ktype) : null;
  }

  /**
   * May be a text as well as true: the text is the key of the stored field to read when that
   * differs from the operator's name.
   */
  is_lookup() {
    return this.spec?.is_lookup ?? false;
  }
  public_for_plugins() {
    return !!this.spec?.public_for_plugins;
  }
  is_client_state(fetcher?: AuthorValue) {
    const flag = this.spec?.is_client_state;
    return typeof flag === 'function' ? flag.call(this, fetcher) : !!flag;
  }
  no_frozen_state(options: { prev: AuthorValue }) {
    // Keys name a thing, and don't tell what it is from what it was.
    if (options.prev?.is_past) return true;
    const flag = this.spec?.no_frozen_state;
    return typeof flag === 'function' ? flag.call(this, options) : !!flag;
  }
  message_cache_id(options: { raw: StoredJSON; properties: AuthorValue }) {
    return this.spec?.message_cache_id?.call(this, options);
  }
  /**
   * Without a choice by the spec, the same properties object is handed back, not a copy.
   */
  properties_for_pre_evaluation(options: { _properties: StoredJSON }) {
    const choose = this.spec?.properties_for_pre_evaluation;
    return choose ? choose.call(this, options) : options._properties;
  }
  field_names(): Record<string, FieldRecord> {
    return this.spec?.field_names ?? {};
  }
  spot_data() {
    return this.spec?.spot_data ?? null;
  }
  can_shortcircuit_args() {
    return this.spec?.can_shortcircuit_args ?? null;
  }

  /**
   * `raw` goes to the return type as well as to the computation, because a spec may choose its
   * type by the node. In that case leaving it out can cast the result to the wrong type.
   */
  evaluate(
    value: AuthorValue,
    arg?: AuthorValue,
    properties?: Properties,
    raw?: StoredJSON,
    context?: EvalContext,
  ) {
    return this.ret_ktype(raw).cast(
      this.evaluate_without_cast(value, arg, properties, raw, context),
    );
  }

  /**
   * Missing `properties` and `context` become empty records, but an explicit null is passed on as
   * it is.
   */
  evaluate_without_cast(
    value: AuthorValue,
    arg?: AuthorValue,
    properties: Properties = {},
    raw?: StoredJSON,
    context: EvalContext = {},
  ) {
    const { fn, is_lookup } = this.spec ?? {};
    // A function wins over a lookup when a spec has both, and it receives null values too, so it
    // has to handle them itself.
    if (fn) return fn.call(this, value, arg, properties, raw, context);
    // Stops null and undefined, which stored_field could not read from; 0, false and an empty text
    // go on.
    if (!is_lookup || value == null) return null;
    return stored_field(value, is_lookup === true ? this.message_name : is_lookup);
  }
}

/** Things and structured values answer `child`; anything else is a plain record. */
function stored_field(value: AuthorValue, key: string): AuthorValue {
  // Expects a value that is neither null nor undefined.
  if (typeof value.child === 'function') return value.child(key).get();
  // An absent field reads as null, the same answer as for an absent value.
  return own(value, key) ?? null;
}
