import { GROUP_ITEM_IDENTIFIER } from '@/constants/elements';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { or_throw } from '@/lib';
import { ensure_ready } from '@/u/shared/async/k_async';
import type { ElementInstance } from '.';
import { own_namespace } from './namespaces';

/*
 * A view makes the instances of its elements when they are drawn. Whoever looks for one that nobody
 * has drawn yet has it made, and is computed again once it is there.
 */

export function find_existing(instance: ElementInstance, id: string): ElementInstance | null {
  let place: ElementInstance | null | undefined = instance;
  while (place) {
    const found = own_namespace(place)?.get(id);
    if (found) return found;
    place = place.parent();
  }
  return null;
}

export function find_instance_by_id(
  asking: ElementInstance,
  id: string | null | undefined,
): ElementInstance | null {
  if (!id || !asking.get_namespace()) return null;
  const found = asking.find_instance_by_id_no_retry(id);
  if (found?.is_ready) return found;
  if (found) ensure_ready(found.get_is_ready_key());

  const start = holder_of(id);
  // Later, as what registration reads is no concern of the computation that asks.
  if (start && !found) queueMicrotask(() => asking.try_register(start));
  const own_drawers = wait_for_holders(asking, start);
  if (own_drawers.size) wait_for_own_cell(asking, own_drawers);
  return found?.element.type() === 'TableMainAxis' ? found : null;
}

/** The element whose instance makes the one with that id: of a cell the list, else the parent. */
function holder_of(id: string): GenericElement | null | undefined {
  const app = or_throw().app();
  const at = id.indexOf(GROUP_ITEM_IDENTIFIER);
  return at < 0 ? app.element(id)?.parent() : app.element(id.slice(0, at));
}

/** Gives the ids of those that draw their own children, such as lists. */
function wait_for_holders(asking: ElementInstance, start?: GenericElement | null): Set<string> {
  const own_drawers = new Set<string>();
  for (let node = start; node; node = node.parent()) {
    const id = node.id() as string;
    if (node.draws_own_children()) own_drawers.add(id);
    const holder = asking.find_instance_by_id_no_retry(id);
    if (!holder || holder.children_are_registered || holder.destroy_started()) continue;
    ensure_ready(holder.get_children_registered_key(), false);
  }
  return own_drawers;
}

/** The element may be in the very cell of the list from which it is looked for. */
function wait_for_own_cell(asking: ElementInstance, lists: ReadonlySet<string>): void {
  let cell = asking.parent();
  for (let above = cell?.parent(); cell && above; cell = above, above = cell.parent()) {
    if (!above.element.draws_own_children() || !lists.has(above.element_id())) continue;
    ensure_ready(cell.get_children_registered_key());
  }
}

/** Goes up to the nearest instance there is, and makes the children from there down to the node. */
export function try_register(
  asking: ElementInstance,
  node: GenericElement,
  child_id?: string,
): ElementInstance | null {
  const id = node.id() as string;
  const parent = node.parent();
  const instance =
    asking.find_instance_by_id_no_retry(id) ?? (parent && asking.try_register(parent, id));
  instance?.register_children();
  return (child_id && instance?.get_namespace()?.get(child_id)) || null;
}

/** The way back from an instance's text, one namespace at a time. A phone has no page to begin at. */
export function rehydrate(_database: unknown, text: string): ElementInstance | null | undefined {
  let instance: ElementInstance | null | undefined = or_throw().element.get_page();
  for (const id of text.split(':')) instance = instance?.find_instance_by_id(id);
  return instance;
}
