import client_config from '@/client_config';
import { or_throw } from '@/lib';
import { is_on_mobile_or_tablet } from '@/u/client/device';
import type { WebElementInstance } from './WebElementInstance';

/** A node of the page, by which others find the element that it shows. */
interface ElementNode extends HTMLElement {
  kestro_data?: { kestro_instance: WebElementInstance };
}

export function link_node(instance: WebElementInstance): void {
  const node: ElementNode | undefined = instance.drawn_node?.[0];
  if (node) node.kestro_data = { kestro_instance: instance };
}

export const instance_at = (node: Element): WebElementInstance | undefined =>
  (node as ElementNode).kestro_data?.kestro_instance;

/** The innermost element that the node belongs to. */
export function nearest_instance(node: Element): WebElementInstance | undefined {
  for (let at: Element | null = node; at; at = at.parentElement) {
    const instance = instance_at(at);
    if (instance) return instance;
  }
  return undefined;
}

export function setup_canvas_hooks(instance: WebElementInstance): void {
  link_node(instance);
  const workflow_debugger = or_throw().workflow.debugger;
  const node = instance.drawn_node;
  if (!workflow_debugger || !node) return;
  if (!is_on_mobile_or_tablet()) {
    node.on('mouseenter.debugger', () => workflow_debugger.elementHovered?.(instance));
  }
  node.on('click.debugger', (event) => {
    if (workflow_debugger.elementClicked?.(instance, instance.get_partial())) {
      event.stopPropagation();
    }
  });
  instance.on_destroy(() => void node.off('.debugger'));
}

/** How often each id has been given out since the page loaded: no two nodes may share one. */
const drawn_ids = new Map<string, number>();

/** For tests of an app, which find its elements by their ids. */
export function give_id(instance: WebElementInstance): void {
  if (!instance.run_mode() || !client_config.run_mode_ids) return;
  const id = instance.element_id();
  const count = drawn_ids.get(id) ?? 0;
  drawn_ids.set(id, count + 1);
  instance.drawn_node?.attr('id', count ? `${id}_${count - 1}` : id);
}

export function detach({ drawn_node }: WebElementInstance): void {
  const node: ElementNode | undefined = drawn_node?.[0];
  if (node) node.kestro_data = undefined;
}

export function forget(instance: WebElementInstance): void {
  instance.drawn_node?.trigger('destroy.dot');
  instance.canvas = 'destroyed';
  instance._first_draw_cbs = undefined;
}
