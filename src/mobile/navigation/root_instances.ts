import { ElementInstance } from '@/core/element_instance';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { or_throw } from '@/lib';
import { WaitFor } from '@/u/shared/async/k_async';

/** Shows an element that nothing else holds: a view, or the tab bar of all views. */
export function show_root(element: GenericElement): ElementInstance {
  const instance = new ElementInstance(element, 'run');
  instance.split_namespace();
  instance.register();
  instance._update_visible();
  return instance;
}

/** It has left the screen, but workflows that began on it may still need it. */
export function destroy_when_idle(instance: ElementInstance): void {
  WaitFor(or_throw().workflow.everything_done_key(), () => instance.destroy());
}
