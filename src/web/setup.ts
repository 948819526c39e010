import { set_web_layer } from '@/core/core_elements/core_elements_utilities/web_layer';
import { web_halves } from '@/core/core_elements/web';
import { reusable_half } from '@/core/core_elements/web/reusable';
import { run_steps, shared_steps } from '@/lib/setup_steps';
import { own } from '@/u/shared/k_object';

export function setup(): void {
  run_steps([
    ['web layer', () => set_web_layer({ half: (type) => own(web_halves, type), reusable_half })],
    ...shared_steps,
  ]);
}
