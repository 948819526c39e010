import type { HostInstance } from 'react-native';

type Hear = (width: number, height: number) => void;

/** Whether the view has a size now. On phones it keeps it under the views that cover it. */
export const has_size = (_view: HostInstance): boolean => true;

/** Tells of later sizes of a view that got its layout handler after its first draw. */
export function watch_size(_view: HostInstance, _hear: Hear): () => void {
  // The handler hears of them all.
  return () => {};
}
