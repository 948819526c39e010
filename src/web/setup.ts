import '@/client/realtime_db_auth';
import {
  set_web_layer,
  type WebLayer,
} from '@/core/core_elements/core_elements_utilities/web_layer';
import { web_halves } from '@/core/core_elements/web';
import { reusable_half } from '@/core/core_elements/web/reusable';
import { run_steps, shared_steps } from '@/lib/setup_steps';
import { log } from '@/logger';
import { own } from '@/u/shared/k_object';
import { complete_type } from './element_types';
import { looks } from './looks';
import { register_modules } from './register_modules';

const layer: WebLayer = {
  half: (type) => own(web_halves, type),
  reusable_half,
  applications: looks,
  complete: complete_type,
};

/** As on a phone, they reach the app's log. */
function log_uncaught_errors(): void {
  addEventListener('error', ({ error }) => {
    // Without one it is a remark of the browser, or comes from a script of another site.
    if (error) log(error);
  });
  addEventListener('unhandledrejection', ({ reason }) => log(reason));
}

export function setup(): void {
  run_steps([
    ['uncaught errors', log_uncaught_errors],
    ['web layer', () => set_web_layer(layer)],
    ...shared_steps,
    ['web modules', register_modules],
  ]);
}
