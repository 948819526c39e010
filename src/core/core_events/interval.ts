import { SECOND_MS } from '@/constants/time';
import type { ElementInstance } from '@/core/element_instance';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { or_throw } from '@/lib';
import { WaitFor } from '@/u/shared/async/k_async';
import { run_page_workflow } from './page_workflows';

/** In seconds. */
export const DEFAULT_INTERVAL = 5;

/** Runs the workflow again and again. The next wait begins once no workflow of the app is busy. */
export function register_interval(event: GenericEvent, element: ElementInstance): () => void {
  const interval = (event.get_static_property('interval') ?? DEFAULT_INTERVAL) * SECOND_MS;
  let timer: ReturnType<typeof setTimeout>;
  let is_over = false;

  function wait(): void {
    if (!is_over) timer = element.setTimeout(run, interval);
  }
  function run(): void {
    run_page_workflow(event, { element }, () => {});
    WaitFor(or_throw().workflow.everything_done_key(), wait);
  }
  wait();
  return () => {
    is_over = true;
    element.clearTimeout(timer);
  };
}
