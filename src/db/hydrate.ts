import { HYDRATE_STRING } from '@/constants/hydration';
import type { AuthorValue } from '@/lang/contracts/values';
import { is_list, list_element_type } from '@/lang/ktype_ids';
import { UnexpectedError } from '@/u/shared/errors';
import { is_plain_record, map_values } from '@/u/shared/k_object';
import type { DB } from './db';
import * as value_registry from './values/value_registry';

/*
 * Live values and their plain forms: a text, a number or a tree of these, from which the value is
 * built again. Things become references; other values a text that names their class:
 *
 *   1348695171700984260__LOOKUP__1702900000000x123456789012345678   a thing
 *   1348695171700984260__LOOKUP__<ListWrapper>{"t":"Static", …}     a value of a class
 *
 * No thing id begins with "<". Equal values have equal forms, so that the JSON text of a form
 * serves as a key. The app's server reads and writes the same forms.
 */

interface HydrationClass {
  prototype?: object;
  rehydrate?(db: DB, payload: string): AuthorValue;
  from_json?(db: DB, json: AuthorValue): AuthorValue;
}

let db_classes: Record<string, HydrationClass> = {};

/**
 * Other modules may add their classes to the record later. The database hands it in while it loads:
 * whoever rebuilds a value of such a class has a database already.
 */
export function register_db(classes: Record<string, HydrationClass>): void {
  db_classes = classes;
}

function find_class(name: string): HydrationClass | undefined {
  if (Object.hasOwn(db_classes, name)) return db_classes[name];
  return value_registry.has(name) ? (value_registry.get(name) as HydrationClass) : undefined;
}

/** A function has no plain form: call it first. */
export function dehydrate_tree(value: AuthorValue): AuthorValue {
  if (typeof value === 'function') return undefined;
  if (typeof value !== 'object' || value === null) return value;
  if (value instanceof Date) return value.getTime();
  if (typeof value.dehydrate === 'function') return dehydrate_tree(value.dehydrate());
  return each_member(value, dehydrate_tree);
}

/** The form in which a value is stored in a thing. */
export const dehydrate_tree_to_db_primitive = dehydrate_tree;

/** The form as a text, whatever the value is. */
export function dehydrate_tree_to_string_safe(value: AuthorValue): string {
  const form = dehydrate_tree(value);
  if (typeof form === 'string') return form;
  return dehydrate_prefix('OuterStringified') + JSON.stringify(form ?? null);
}

export const dehydrate_prefix = (class_name: string) => `${HYDRATE_STRING}<${class_name}>`;

/** What identifies a literal value: its data and the type of it. */
export function _dehydrate_ktype_id_data(data: AuthorValue, ktype_id?: string | null): string {
  return JSON.stringify({ data: dehydrate_tree(data), ktype_id });
}
export function _rehydrate_ktype_id_data(
  db: DB,
  payload: string,
): { data: AuthorValue; ktype_id?: string } {
  const { data, ktype_id } = JSON.parse(payload);
  return { data: rehydrate_tree(db, data, ktype_id), ktype_id };
}

/** Whether the value may stand for another one. */
export const is_dehydrated = (value: unknown): value is string =>
  typeof value === 'string' && value.startsWith(HYDRATE_STRING);

/** A text that somebody typed stays one, whatever it begins with: give the type where it is known. */
export function rehydrate(db: DB, value: AuthorValue, ktype_id?: string | null): AuthorValue {
  if (!is_dehydrated(value) || ktype_id === 'text') return value;
  const reference = value.slice(HYDRATE_STRING.length);
  const class_name = /^<(\w+)>/.exec(reference)?.[1];
  if (!class_name) return db.get(reference);
  const value_class = find_class(class_name);
  if (!value_class?.rehydrate) {
    throw new UnexpectedError('A dehydrated value is of an unknown class', { class_name });
  }
  return value_class.rehydrate(db, reference.slice(class_name.length + 2));
}

/** `ktype_id` is the type of the whole tree; of members whose type is unknown it is their own. */
export function rehydrate_tree(db: DB, tree: AuthorValue, ktype_id?: string | null): AuthorValue {
  if (typeof tree !== 'object' || tree === null) return rehydrate(db, tree, ktype_id);
  if (!Array.isArray(tree) && !is_plain_record(tree)) return tree;
  const item_type = Array.isArray(tree) && ktype_id && is_list(ktype_id);
  const member_type = item_type ? list_element_type(ktype_id) : ktype_id;
  return each_member(tree, (member) => rehydrate_tree(db, member, member_type));
}

/** Keeps the order of the keys, and a key "__proto__" an ordinary one. */
function each_member(tree: AuthorValue, change: (member: AuthorValue) => AuthorValue) {
  if (Array.isArray(tree)) return tree.map((member) => change(member));
  return map_values(tree, (member) => change(member));
}

/** True for the JSON form of a literal value or a list: {"_class": "StaticNode", …}. */
export function is_json_class(value: AuthorValue): boolean {
  return typeof value?._class === 'string' && !!find_class(value._class)?.from_json;
}
export function from_json(db: DB, json: AuthorValue): AuthorValue {
  return find_class(json._class)?.from_json?.(db, json);
}

/** Where a stored list holds the value, or -1. Finds texts, numbers and yes/no values only. */
export function dehydrated_array_index_of(list: AuthorValue[], value: AuthorValue): number {
  const form = dehydrate_tree(value);
  return typeof form === 'object' ? -1 : list.indexOf(form);
}
