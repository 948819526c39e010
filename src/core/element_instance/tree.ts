import type { GenericElement } from '@/lang/elements/GenericElement';
import type { ElementInstance } from '.';
import { lifecycle_statuses, reach } from './lifecycle';
import { report_element } from './report';

const { CHILDREN_BEING_REGISTERED, CHILDREN_REGISTERED, REGISTERED } = lifecycle_statuses;

export function register_self(instance: ElementInstance, parent?: ElementInstance | null): void {
  if (instance.is_registered) return;
  instance._parent = parent;
  const { mode } = instance;
  // Previews show the same elements several times.
  if (mode !== 'thumbnail' && mode !== 'responsive') parent?.add_to_namespace(instance);
  const { element } = instance;
  if (!instance.run_mode() || element.needs_register()) element.E.register?.(instance);
  instance.status |= REGISTERED;
  if (instance.is_ready) reach(instance, 'is_ready');
}

/** The element type may have children of its own to make. Nobody waits for those that failed. */
export function register_children(instance: ElementInstance): void {
  if (instance.children_are_registered || instance.children_being_registered) return;
  instance.status |= CHILDREN_BEING_REGISTERED;
  const { element } = instance;
  const { E } = element;
  if (!E.register_children) {
    instance._default_register_children(element.elements());
    return;
  }
  instance._children = [];
  try {
    E.register_children(instance);
  } catch (failure) {
    report_element(element, 'made', failure);
  }
  if (element.draws_own_children()) instance.status |= CHILDREN_REGISTERED;
  else instance.mark_children_registered();
}

export function default_register_children(
  instance: ElementInstance,
  nodes: ArrayLike<GenericElement>,
): void {
  const children: ElementInstance[] = [];
  instance._children = children;
  const only_visible = instance.thumbnail_mode();
  // By index: to copy or iterate such a list takes longer than to make the instances.
  for (let at = 0; at < nodes.length; at++) {
    const node = nodes[at] as GenericElement;
    if (!node.exists() || (only_visible && !node.is_visible_on_page_load())) continue;
    const child = make_child(instance, node);
    if (child) children.push(child);
  }
  instance.mark_children_registered();
}

/** One faulty element, or the plugin behind it, must not cost the others their place. */
function make_child(parent: ElementInstance, node: GenericElement): ElementInstance | undefined {
  let child: ElementInstance | undefined;
  try {
    child = parent.make(node);
    child.register_self(parent);
    return child;
  } catch (failure) {
    report_element(node, 'made', failure);
    child?.destroy();
    return undefined;
  }
}

export function count_descendants(instance: ElementInstance): number {
  const { current_children } = instance;
  return current_children.reduce(
    (count, child) => count + child.total_descendants(),
    current_children.length,
  );
}
