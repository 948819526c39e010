import type { ElementInstance } from '@/core/element_instance';
import { run_once } from '@/u/shared/async/autorun';
import type { PromiseClass } from '@/u/shared/async/k_async';

/** Seconds until an element that is about to be drawn has to be there. */
const TIMEOUT = 30;

/** The element that an action is for, and what the action reads of it. Nothing when there is none. */
export function find_target<T = undefined>(
  element: ElementInstance | null | undefined,
  element_id: string | null | undefined,
  read: (target: ElementInstance) => T = () => undefined as T,
): PromiseClass<{ target: ElementInstance; read: T } | undefined> {
  return run_once(TIMEOUT, () => {
    const target = element?.find_instance_by_id(element_id);
    return target ? { target, read: read(target) } : undefined;
  });
}
