import { get_ktypes_from_call } from '@/external/values/get_ktypes_from_call';
import type { KtypeProvider } from '@/lang/contracts/ktype';
import type { APIEventObject } from '@/lang/workflow/WorkflowObject';
import { or_throw } from '@/lib';
import { own } from '@/u/shared/k_object';

/** The data that a backend workflow is called with, by the id of its event. */
const api_wf_data: KtypeProvider = {
  get(rest) {
    const [event_id] = rest.split('.', 1);
    const event = or_throw().app().event(event_id) as APIEventObject | null;
    return own(event?.get_ktype?.(get_ktypes_from_call), rest);
  },
  list: () => [],
  display: () => 'API Event data',
};
export default api_wf_data;
