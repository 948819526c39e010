import { UnexpectedError } from '@/u/shared/errors';
import { on_client, on_native_app } from '@/u/shared/run_environment';

// Whoever runs without a browser installs a store before this module loads, as the prelude does.
globalThis.local_storage_fallback ??= () => {
  throw new UnexpectedError('trying to store into localstorage, but it does not exist');
};

/** The browser's own store. A phone has none, even when it is shown inside a browser. */
export function browser_store(): Storage | undefined {
  return on_native_app() ? undefined : globalThis.localStorage;
}

/** Whether texts are read from the store that start-up installed. */
export const uses_fallback = () => on_native_app() || !on_client();

export function remove_entry(key: string): void {
  if (uses_fallback()) local_storage_fallback('remove', key);
  else browser_store()?.removeItem(key);
}
