import $ from 'jquery';
import { createSignal } from 'solid-js';
import { is_measured_unseen } from '@/web/instance/showing';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { run_transformers } from '../core_elements_utilities/element_transformer';
import { onAfterMount } from './autorun_hooks';

/** For the root node of a component: makes it the node of the element. */
export const createCanvasRef =
  (instance: WebElementInstance) =>
  (node?: HTMLElement): void => {
    if (!node) return;
    instance.canvas = $(node);
    instance.setup_canvas_hooks();
    instance._observe_canvas();
    if (instance.run_mode()) run_transformers(instance);
  };

/** Whether the element has ever been visible, or is measured without that. */
export function createVisibilityLatch(instance: WebElementInstance): () => boolean {
  if (instance.thumbnail_mode() || instance.is_visible(true)) return () => true;
  if (is_measured_unseen(instance)) return () => true;
  const [has_been_seen, set_seen] = createSignal(false);
  onAfterMount(() => instance.wait_for_visible_lite(() => void set_seen(true)));
  return has_been_seen;
}
