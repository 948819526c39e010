import equal from 'fast-deep-equal';
import { useCallback, useState } from 'react';
import type { Style } from './rules';

/** Told of all that a view has been moved to, once it has come to rest. */
export type Rests = (style: Style) => void;

/**
 * For who draws a view that a `MovedView` moves: what it has come to rest with, to be drawn over its other
 * styles. On a phone the library hands that over a second later, and forgets it.
 */
export function useRest(): [Style | undefined, Rests] {
  const [style, set] = useState<Style>();
  const rests = useCallback<Rests>((now) => set((last) => (equal(last, now) ? last : now)), []);
  return [style, rests];
}
