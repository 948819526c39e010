import type { ElementInstance } from '.';

/**
 * Elements find each other by id within a namespace: that of the view, of a reusable element or of
 * a list's cell. An instance without one of its own belongs to the nearest above it.
 */
export type Namespace = Map<string, ElementInstance>;

/** Where an instance stands, so that it can leave: by turns the owner of a namespace and the key. */
export type Entries = (ElementInstance | string)[];
/** Those that are about to be entered, each behind its key. */
export type Newcomers = (string | ElementInstance)[];

/**
 * To enter an instance into the map costs as much as to make it, and in many views nobody looks for
 * another element. So the map takes in the newcomers when somebody first asks it.
 */
export function own_namespace(owner: ElementInstance): Namespace | undefined {
  const { _id_namespace, _newcomers } = owner;
  if (!_id_namespace || !_newcomers) return _id_namespace;
  owner._newcomers = undefined;
  for (const [key, instance] of in_pairs<string, ElementInstance>(_newcomers)) {
    _id_namespace.set(key, instance);
  }
  return _id_namespace;
}

function* in_pairs<A, B>(list: readonly (A | B)[]): Iterable<[A, B]> {
  for (let at = 0; at < list.length; at += 2) yield [list[at] as A, list[at + 1] as B];
}

function owner_of_namespace(instance: ElementInstance): ElementInstance | null | undefined {
  let owner: ElementInstance | null | undefined = instance;
  while (owner && !owner._id_namespace) owner = owner.parent();
  return owner;
}

export function namespace_of(instance: ElementInstance): Namespace | undefined {
  const owner = owner_of_namespace(instance);
  return owner ? own_namespace(owner) : undefined;
}

export function enter(place: ElementInstance, instance: ElementInstance, key: string): void {
  const owner = owner_of_namespace(place);
  if (!owner) return;
  if (owner._newcomers) owner._newcomers.push(key, instance);
  else owner._newcomers = [key, instance];
  if (instance._entries) instance._entries.push(owner, key);
  else instance._entries = [owner, key];
}

/**
 * An owner that ends too keeps its entries: a workflow that still runs in an old cell finds the
 * elements around it.
 */
export function leave_namespaces(instance: ElementInstance): void {
  const entries = instance._entries ?? [];
  instance._entries = undefined;
  for (const [owner, key] of in_pairs<ElementInstance, string>(entries)) {
    if (owner.destroy_started()) continue;
    const namespace = own_namespace(owner);
    if (namespace?.get(key) === instance) namespace.delete(key);
  }
}

export function child_namespace_prefix(instance: ElementInstance): string {
  const parent = instance.parent();
  if (!parent) return '';
  return instance._id_namespace ? `${instance.toUniqueString()}:` : parent.child_namespace_prefix();
}

/** Inner instances first, each id once. */
export function visible_instances(instance: ElementInstance): ElementInstance[] {
  const found: Namespace = new Map(instance.get_namespace());
  for (const outer of instance.parent()?.get_visible_instances() ?? []) {
    const id = outer.element_id();
    if (!found.has(id)) found.set(id, outer);
  }
  return [...found.values()];
}
