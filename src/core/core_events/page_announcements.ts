/*
 * Runs the workflow of a page event whenever the root instance of its element sends an
 * announcement that carries the type of that event.
 */
import type { ElementInstance } from '@/core/element_instance';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { log } from '@/logger';
import { run_page_workflow } from './page_workflows';

/** Views announce by name what happens to them: "PageLoaded". */
export function register_page_announcement(
  event: GenericEvent,
  element: ElementInstance,
): () => void {
  const page = element.root_instance();
  const handler = page.on_message('announce_page_event', (type: string) => {
    if (type !== event.type()) return;
    run_page_workflow(event, { element }, (error) => {
      console.log('Workflow failed:');
      log(error);
    });
  });
  // The value that on_message returned is what removes the listener; until then it keeps reacting.
  return () => page.off_message('announce_page_event', handler);
}
