import type { AuthorValue, JSONNode, StoredJSON } from '@/lang/contracts/values';
import { raw_to_child_names } from '@/lang/json/json_keys';
import { S, shrink } from '@/lang/json/shrinks';
import { own } from '@/u/shared/k_object';
import type { AppNode } from './AppNode';
import { build_class, type EArray } from './EArray';
import { static_property } from './static_property';

/**
 * A stored value and the way back to its place. Searches walk these and make app nodes only for
 * what they find.
 */
export interface RawNode {
  readonly _raw: StoredJSON;
  place(): JSONNode;
  /** Makes the app node that owns the expression. */
  readonly owner?: () => AppNode;
}

type Maker = (json: JSONNode, ...args: AuthorValue[]) => AuthorValue;

export type Predicate = (node: AppNode | RawNode) => boolean;

/** "GetElement", or "GetElement.element_id=" and an id; a test; nothing lets every node pass. */
export type NodeFilter = string | Predicate | null | undefined;

export function to_raw({ json, _property_owner }: AppNode): RawNode {
  return {
    _raw: json._raw(),
    place: () => json,
    owner: _property_owner && (() => _property_owner),
  };
}

/** Nothing where the member is missing. `owner` is the raw node whose owner the child's shall be. */
export function raw_child(node: RawNode, key: string, { owner } = node): RawNode | undefined {
  const stored: StoredJSON = own(node._raw, key) ?? null;
  return stored === null
    ? undefined
    : { _raw: stored, place: () => node.place()._child(key), owner };
}

/** The members of a stored object or list, in order. */
export function raw_array_node(node: RawNode): RawNode[] {
  return raw_to_child_names(node._raw).flatMap((key) => raw_child(node, key) ?? []);
}

export function raw_children(node: RawNode, key: string): RawNode[] {
  const member = raw_child(node, key);
  return member ? raw_array_node(member) : [];
}

export function set_owner(node: RawNode, owner: RawNode, make_owner: Maker): RawNode {
  return { ...node, owner: () => make_owner(owner.place()) };
}

/** The properties of an element, a state or a workflow item, of which `make_owner` makes the node. */
export function raw_properties(node: RawNode, make_owner: Maker): RawNode[] {
  return raw_children(node, S.properties).map((child) => set_owner(child, node, make_owner));
}

/**
 * The app nodes of what a search found. It may have led away from where it began: to the style of
 * an element, say.
 */
export function from_raw_array(
  _start: JSONNode,
  make: Maker,
  found: readonly RawNode[],
): EnhancedArray {
  return enhance_array(found.map((node) => make(node.place(), node.owner?.())));
}

/** What is deleted while a colleague changes a part of it leaves a rest, which has none. */
export const has_type = (json: JSONNode): boolean => json.text('type') !== null;

export function make_filter(filter: NodeFilter): Predicate {
  if (typeof filter === 'function') return filter;
  if (!filter) return () => true;
  const [, type = filter, name, text] = /^([^.]*)\.([^=]*)=(.*)$/s.exec(filter) ?? [];
  return (node) => {
    const is_raw = '_raw' in node;
    if ((is_raw ? node._raw?.[S.type] : node.type()) !== type) return false;
    if (name === undefined) return true;
    const record = is_raw ? node._raw : node.json._raw();
    return static_property(record?.[S.properties]?.[shrink(name)]) === text;
  };
}

export function filter_array<T>(filter: NodeFilter, nodes: Iterable<T>): EnhancedArray<T> {
  return enhance_array(nodes).filter(make_filter(filter) as (node: unknown) => boolean);
}

const methods_of_each = ['element_id', 'events', 'get_static_property', 'id', 'type'] as const;

export type EnhancedArray<T = AuthorValue> = EArray<T> & {
  [name in (typeof methods_of_each)[number]]: (...args: unknown[]) => EArray;
};

const EnhancedArrayClass = build_class(methods_of_each);

/** The class of node lists; some methods of nodes can be called on a whole list. */
export const get_EnhancedArray = () => EnhancedArrayClass;

export function enhance_array<T>(nodes: Iterable<T>): EnhancedArray<T> {
  return EnhancedArrayClass.from(nodes) as EnhancedArray<T>;
}
