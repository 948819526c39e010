/*
 * Puts the resume address in place before reloading, since a reload loads whatever address stands
 * then; no callback is called, as the document ends here.
 */
import { get_resume_url } from '@/core/core_actions/utilities/generic_actions_utilities';
import type { ActionDefinition } from '@/lang/contracts/action';
import { or_throw } from '@/lib';

/** The workflow goes on once the page has loaded anew. */
export const RefreshPage: Partial<ActionDefinition> = {
  run(action, _properties, context) {
    const { location, workflow } = or_throw();
    workflow.wait_for_safe(context, () => {
      location.set_url_without_refresh({ url: get_resume_url(context, action) });
      location.reload_page();
    });
  },
};
