import type { ElementInstance } from '.';

/**
 * Elements find each other by id within a namespace: that of the view, of a reusable element or of
 * a list's cell. An instance without one of its own belongs to the nearest above it.
 */
export type Namespace = Map<string, ElementInstance>;

/** Where an instance stands, so that it can leave: by turns the owner of a namespace and the key. */
export type Entries = (ElementInstance | string)[];

function owner_of_namespace(instance: ElementInstance): ElementInstance | null | undefined {
  let owner: ElementInstance | null | undefined = instance;
  while (owner && !owner._id_namespace) owner = owner.parent();
  return owner;
}

export const namespace_of = (instance: ElementInstance): Namespace | undefined =>
  owner_of_namespace(instance)?._id_namespace;

export function enter(place: ElementInstance, instance: ElementInstance, key: string): void {
  const owner = owner_of_namespace(place);
  if (!owner) return;
  owner._id_namespace?.set(key, instance);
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
  for (let at = 0; at < entries.length; at += 2) {
    const [owner, key] = [entries[at] as ElementInstance, entries[at + 1] as string];
    if (owner.destroy_started() || owner._id_namespace?.get(key) !== instance) continue;
    owner._id_namespace.delete(key);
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
