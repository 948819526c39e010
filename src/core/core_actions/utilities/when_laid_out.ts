import type { ElementInstance } from '@/core/element_instance';
import { wait_for_updates } from '@/u/shared/async/autorun';

/**
 * Calls back once a visible element has its place. What the workflow has shown before gets its own
 * with the next draw; what stays hidden has none.
 */
export function when_laid_out(target: ElementInstance, callback: () => void): void {
  wait_for_updates(() => {
    if (target.is_visible(true)) target.wait_for_visible(() => wait_for_updates(callback));
  });
}
