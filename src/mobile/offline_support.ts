import { on_native_app } from '@/u/shared/run_environment';

/**
 * Whether the runtime works on without a connection: on a phone, which is told from a browser by
 * the page location that only the latter has. A browser test may have it work as on a phone.
 */
export function offlineSupportEnabled(): boolean {
  return on_native_app() && (!globalThis.location || !!globalThis.device_answers?.works_offline);
}
