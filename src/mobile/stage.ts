import { useSyncExternalStore } from 'react';

/**
 * How far the start has come. It belongs to the process, not to a component: the system may drop
 * the app's window and draw a new one while the runtime lives on.
 */
type Stage = 'loading' | 'loaded' | 'failed';

let stage: Stage = 'loading';
const listeners = new Set<() => void>();

export function set_stage(next: Stage): void {
  stage = next;
  for (const listener of listeners) listener();
}

/** The user sees that the app can't be shown, and nothing else. */
export const has_failed = (): boolean => stage === 'failed';

export const useStage = (): Stage => useSyncExternalStore(listen, () => stage);

function listen(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
