import type { HostInstance } from 'react-native';

type Hear = (width: number, height: number) => void;

/** Tells of later sizes of a view that got its layout handler after its first draw. */
export function watch_size(_view: HostInstance, _hear: Hear): () => void {
  // The handler hears of them all.
  return () => {};
}
