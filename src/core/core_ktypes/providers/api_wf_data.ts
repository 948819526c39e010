import type { KtypePlugin, KtypeProvider } from '@/lang/contracts/ktype';
import { or_throw } from '@/lib';
import { own } from '@/u/shared/k_object';

/** A backend workflow may learn the form of its request's data from an example. */
interface WithRequestData {
  get_ktype?(): Record<string, KtypePlugin>;
}

/** The data that a backend workflow is called with, by the id of its event. */
const api_wf_data: KtypeProvider = {
  get(rest) {
    const [event_id] = rest.split('.', 1);
    const event = or_throw().app().event(event_id) as WithRequestData | null;
    return own(event?.get_ktype?.(), rest);
  },
  list: () => [],
  display: () => 'API Event data',
};
export default api_wf_data;
