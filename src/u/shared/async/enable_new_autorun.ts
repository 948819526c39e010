import { on_native_app } from '@/u/shared/run_environment';

/** Whether this process runs the current generation of the reactive core; the phone always does. */
export const enable_new_autorun = on_native_app() || chosen_by_page();

function chosen_by_page(): boolean {
  const query = globalThis.location?.search;
  if (query === undefined) return false;
  const choice = new URLSearchParams(query).get('newautorun');
  return choice === null ? !!globalThis.kestro_new_reactivity : choice === 'true';
}
