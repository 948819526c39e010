/*
 * Makes the plugin through which the language lists the operators of a type of things and
 * displays, exports and casts its values. Operators come from two sources: special ones, generated
 * on first need and then kept, and the type's fields, which are asked for at each call. A lookup
 * by name tries the special ones, then the fields, and ends in a placeholder. Exports evaluate
 * those same messages, but fetch the type again by its id from ktypes, so the id has to be known
 * there. Values come in as text ids through thing_of_id, or as runtime or dehydrated objects
 * through cast, which is stricter on the server.
 */
import { HYDRATE_STRING } from '@/constants/hydration';
import { is_dehydrated, rehydrate_tree } from '@/db/hydrate';
import { STATIC_NODE } from '@/db/values/class_names';
import { SampleObject } from '@/db/values/samples';
import * as value_registry from '@/db/values/value_registry';
import type { ExportOptions, KtypePlugin } from '@/lang/contracts/ktype';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import { is_custom_type, is_list, kestro_null, list_element_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import type { CustomType } from '@/lang/types/CustomType';
import { type FakeType, get_special_fields } from '@/lang/types/special_types';
import { or_throw } from '@/lib';
import * as logger from '@/logger';
import { can_use_message } from '@/services/shared/plugin_getter';
import { on_server } from '@/u/shared/run_environment';
import { delete_marked } from './deletion';
import { generate_shared_messages, same_thing } from './thing_messages';

type Messages = Record<string, MessageSpec>;

/** Where the editor lists an operator that not all types of things have. */
interface OrderEntry {
  /**
   * The operator's name. An entry with neither a message nor a field of that name is dropped from
   * the list.
   */
  value: string;
  /** Right after the fields. */
  high_priority: boolean;
}

interface Additions {
  /**
   * A function, so that it runs when operators are first needed and not while the plugin is being
   * made.
   */
  extra?: () => [messages: Messages, message_order: OrderEntry[]];
  removed?: () => string[];
  /** Only fields, and what is extra. */
  no_shared?: boolean;
}

/**
 * Shared operators are spread last and so win over extra ones of the same name. Removal follows
 * both and can take out either.
 */
export function generate_special_messages(id: string, { extra, removed, no_shared }: Additions) {
  const [own_messages, message_order] = extra?.() ?? [{}, []];
  const shared = no_shared ? {} : generate_shared_messages(id);
  const special_messages = new Map(Object.entries({ ...own_messages, ...shared }));
  for (const name of removed?.() ?? []) special_messages.delete(name);
  return { special_messages, message_order };
}

/** A data type of things: one operator for each field, and those that all things share. */
export function create_custom_ktype(
  id: string,
  type: CustomType | FakeType,
  additions: Additions = {},
): KtypePlugin {
  // Kept as long as the plugin: extra and removed run once, and what they would answer later has
  // no effect.
  let known: ReturnType<typeof generate_special_messages> | undefined;
  const generated = () => {
    known ??= generate_special_messages(id, additions);
    return known;
  };
  // An id that is not a custom type's never counts as gone, even when its type does not exist.
  const is_gone = () => !type.exists() && is_custom_type(id);

  const plugin: KtypePlugin = {
    get_message_names() {
      const fields = type.fields().filter((field) => !field.deleted());
      const names = fields.map((field) => field.name());
      if ('no_special_messages' in type) return names;
      const { special_messages, message_order } = generated();
      const placed = (wanted: boolean) =>
        message_order.flatMap(({ value, high_priority }) =>
          high_priority === wanted ? value : [],
        );
      const all = [
        ...['equals', 'not_equals', ...names, ...placed(true)],
        ...['Created By', 'Slug', 'Created Date', 'Modified Date', '_id', 'id_link'],
        ...placed(false),
        ...['is_empty', 'is_not_empty', 'slug_can_be', 'slug_cannot_be', 'convert_to_list'],
      ];
      // The set keeps a name's first place, so a field called "Slug" stays among the fields. The
      // filter then drops names that have neither a message nor a field, such as removed
      // operators.
      return [...new Set(all)].filter((name) => special_messages.has(name) || names.includes(name));
    },
    // A special operator hides a field of the same name. Deleted fields are still found here,
    // though get_message_names leaves them out, so an expression that uses one keeps its message.
    get_message: (name) =>
      generated().special_messages.get(name) ?? field_message(type, name) ?? missing(type, name),
    display() {
      const display = type.display();
      // Tested before the display, so a type that is gone is shown as missing even if it still has
      // one: "custom.order" gives "[missing type: order]".
      if (is_gone()) return `[missing type: ${id.slice('custom.'.length)}]`;
      if (display) return display;
      if (type.name() === 'box_file') return 'Box File';
      // Every app has users, also one whose author has said nothing of them.
      if (id === 'user') return 'User';
      return `[Type with missing display: ${id.slice('custom.'.length)}]`;
    },
    custom_type: () => type,
    equals: same_thing,
    get_sample: () => new SampleObject(id),
    get_kestro_null: () => null,
    storable: true,
    bindable: true,
    debugging_display: is_gone()
      ? () => `(Value is of an unknown type ${plugin.display()} and cannot be displayed)`
      : null,
    export_to_string: (value, options = {}) =>
      options.custom_use_primary_field ? primary_text(id, value, options) : id_text(id, value),
    get_JS_object: (value) => to_plain(id, value, plugin.get_message_names()),
    JS_to_kestro: thing_of_id,
    from_human: thing_of_id,
    cast: (value) => cast(id, value),
  };
  return plugin;
}

function field_message(type: CustomType | FakeType, name: string): MessageSpec | undefined {
  const field = type.fields().find((one) => one.name() === name);
  if (!field) return undefined;
  const ktype_id = field.ktype() ?? kestro_null;
  return {
    // A function, so the field's display and the deletion of its type are looked up when the
    // description is asked for.
    description: () => `'s ${field.display()}${is_of_deleted_type(ktype_id) ? ' (deleted)' : ''}`,
    section: 'Data Fields',
    ret_ktype: ktype_id,
    is_lookup: true,
    ...('json' in field && { delete_cb: () => delete_marked('field', field) }),
  };
}

function is_of_deleted_type(ktype_id: string): boolean {
  // A list is judged by its items: a list of a deleted type is marked just as a single thing of
  // it.
  const item_id = is_list(ktype_id) ? list_element_type(ktype_id) : ktype_id;
  return is_custom_type(item_id) && !!ktypes.get(item_id).custom_type()?.deleted();
}

/** Some built-in fields are searched by and have no operator: whether a user has signed up. */
const missing = (type: CustomType | FakeType, name: string): MessageSpec => ({
  description: `[missing: ${name}]`,
  ret_ktype: kestro_null,
  ...(get_special_fields(type).some((field) => field.name() === name)
    ? { is_lookup: true }
    : { fn: () => undefined }),
});

/**
 * A user gives an id even when exists() is false; any other thing that doesn't exist gives an
 * empty text, as does null.
 */
const id_text = (id: string, value: AuthorValue): string =>
  id === 'user' || value?.exists() ? (value?._id() ?? '') : '';

/** What the thing's primary field says, which may be another thing with such a field. */
function primary_text(id: string, value: AuthorValue, options: ExportOptions): AuthorValue {
  // Has to come before the existence check, or an administrator for whom exists() is false would
  // be shown as a deleted thing.
  if (id === 'user' && value && is_administrator(value._id())) return '(App admin)';
  if (!value?.exists()) return '(deleted thing)';
  const type = ktypes.get(id);
  const visited = options.visited_field_types ?? new Set<string>();
  // Types are compared, not things: a task whose primary field is another task stops here at the
  // second task, even if the chain of tasks would end.
  if (visited.has(id)) {
    const [first] = visited;
    return `(Circular reference between primary fields for ${ktypes.get(first).display()} and ${type.display()}. Change primary fields)`;
  }
  const message = type.get_message(options.get_primary_field?.(id) ?? '');
  // The caller exports other things with the same options.
  const visited_field_types = new Set([...visited, id]);
  // When the field holds a thing, its type's export comes back to primary_text with the longer
  // set, which is how the circle is noticed.
  return message
    .ret_ktype()
    .export_to_string(message.evaluate(value), { ...options, visited_field_types });
}

function is_administrator(id: string): boolean {
  const lib = or_throw();
  return id === lib.db_instance().get_admin_user_id() || !!lib.app_owners?.()?.[id];
}

const without_marker = (text: string) =>
  is_dehydrated(text) ? text.slice(HYDRATE_STRING.length) : text;

/** For plugin code: the things that it leads to are told by their ids. */
function to_plain(id: string, value: AuthorValue, names: string[]): AuthorValue {
  if (value == null) return null;
  if (typeof value === 'string') return without_marker(value);
  const members = names.flatMap((name): [string, AuthorValue][] => {
    // Asked before anything is evaluated, so an operator that may not be used leaves no key at
    // all, while a missing type below leaves a key with null.
    if (!can_use_message(id, name)) return [];
    const message = ktypes.get(id).get_message(name);
    const member = message.evaluate_without_cast(value);
    if (!member) return [];
    const type = message.ret_ktype();
    if (type.is_missing()) return [[name, null]];
    // Only the id is given and the other thing is not walked through, so things that point to each
    // other cause no endless descent.
    if (type.custom_type()) return [[name, member._id()]];
    return [[name, type.inner()?.custom_type() ? member.all_ids() : type.get_JS_object(member)]];
  });
  // Placed last, so that it wins over a member that is also called "_type".
  return Object.fromEntries([...members, ['_type', id]]);
}

/**
 * A phone may write a thing out instead of naming it, and claim anything of it: for the server it is
 * none. Only a literal that was made here says that it exists.
 */
const is_known = (value: AuthorValue): boolean =>
  typeof value._id === 'function' &&
  (!value_registry.is(value, STATIC_NODE) || value.exists() === true);

/** It may also name a thing of another type, whose fields have the same names. */
const is_of_other_type = (id: string, value: AuthorValue): boolean => {
  const type = value._type?.();
  return !!type && type !== id;
};

const thing_of_id = (id: AuthorValue): AuthorValue =>
  typeof id === 'string' && id !== '' ? or_throw().db_instance().get(id) : null;

function cast(id: string, value: AuthorValue): AuthorValue {
  // A runtime thing is told by its child method. Away from the server it passes as it is; on the
  // server it also has to be known and must not report another type.
  if (typeof value?.child === 'function') {
    return on_server() && (!is_known(value) || is_of_other_type(id, value)) ? null : value;
  }
  if (!is_dehydrated(value)) return null;
  logger.error('Got dehydrated object in cast; should probably be hydrated here', { val: value });
  // Goes through cast again, so the server's checks also apply to what was rehydrated.
  return cast(id, rehydrate_tree(or_throw().db_instance(), value));
}
