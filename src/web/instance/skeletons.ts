/*
 * Builds the nodes of an element and then those of its children, from the top down.
 * create_skeleton renders and places one node, then has the children made in a container of their
 * own, which is handed to each child's create_skeleton in turn. Children of a reusable element
 * with a responsive definition leave this path: they get draw signals, and the service renders
 * them.
 */
import { LAYOUT_PROPERTIES } from '@/core/layout_css';
import { or_throw } from '@/lib';
import { warn } from '@/logger';
import type { Container } from '../containers';
import type { WebElementService } from '../WebElementService';
import { give_id } from './canvas';
import type { WebElementInstance } from './WebElementInstance';

/** The older road: nodes are made from the markup of the types, and containers place them. */

export function create_skeleton(instance: WebElementInstance, container: Container): void {
  if (instance.has_skeleton) {
    const name = instance.toUniqueString();
    warn(`Attempting to create skeleton for an element that already has one! ${name}`);
    return;
  }
  const { element } = instance;
  instance.container = container;
  instance.canvas = container.render(instance.get_html()).addClass(element.type());
  // Hidden before the children are made and before the skeleton counts as ready.
  if (!instance._is_visible_me) instance._hide_me();
  instance._observe_canvas();
  give_id(instance);
  if (element.E.position_canvas && !instance.thumbnail_mode()) instance.position_canvas();
  else container.add(instance);
  instance.create_child_skeletons(container);
  instance.mark_skeleton_ready();
}

export function create_child_skeletons(instance: WebElementInstance, container: Container): void {
  const { element } = instance;
  const { E } = element;
  // A type with its own way does all of it: no child container is made for it here, and no child
  // is sorted.
  if (E.create_child_skeletons) {
    E.create_child_skeletons(instance);
    return;
  }
  const children = instance.children;
  const sort_fn = LAYOUT_PROPERTIES[element.container_layout() ?? '']?.sort_fn;
  const service = or_throw().element as WebElementService;
  const definition = E.custom_definition?.()?.root();
  // Without a definition the version counts as 0, which leads to the ordinary branch below.
  if (service.new_rendering && (definition?.get_responsive_version() ?? 0) > 0) {
    const { container_canvas } = make_child_container(instance, container);
    for (const child of children) child.create_draw_signals();
    if (sort_fn) children.sort(sort_fn);
    if (container_canvas) service.render_new_reusable(instance, container_canvas);
  } else if (element.can_have_children()) {
    const child_container = make_child_container(instance, container);
    // Whatever the children depend on comes before them: their order in a responsive layout, the
    // container's width in an older one.
    if (element.is_responsive_v1()) {
      if (sort_fn) children.sort(sort_fn);
    } else E.initialize_container_width?.(instance, child_container);
    for (const child of children) child.create_skeleton(child_container);
    // Only after the loop, when create_skeleton has been called for each child.
    child_container.initialize();
  }
}

function make_child_container(instance: WebElementInstance, container: Container): Container {
  const canvas = instance.get_children_canvas() ?? (instance.canvas as JQuery);
  instance.child_container = container.create_child(instance, canvas);
  return instance.child_container;
}
