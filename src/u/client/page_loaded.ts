import { MakeKey } from '@/u/shared/async/k_async';
import { on_native_app } from '@/u/shared/run_environment';

/** The workflows of list cells wait for it. A phone runs nothing before its app is loaded. */
export const page_loaded_key = MakeKey(null, 'page loaded');

if (on_native_app() || globalThis.document?.readyState === 'complete') page_loaded_key.turn();
else globalThis.addEventListener?.('load', () => page_loaded_key.turn());
