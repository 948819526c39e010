import { useLayoutEffect, useState } from 'react';
import { type SharedValue, useSharedValue } from 'react-native-reanimated';
import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { Box } from '@/u/shared/async/autorun';
import { are_same, type Dependencies, type FollowOptions, useFollowing } from './following';

/*
 * How components follow the app's data: through these alone. Each computes while the component is
 * drawn, begins anew when a dependency changes, and ends with the component. A value that is still
 * loading, and one that fails, leaves the component with the value that it has.
 */

/** The function's value; nothing until it is ready for the first time. */
export function useWatcher<T>(
  fn: () => T,
  dependencies: Dependencies,
  options?: FollowOptions,
): T | undefined {
  return useFollowing(fn, dependencies, options);
}

const none: AuthorValue[] = [];

/** The values of the element's properties, in that order; an empty list until all are ready. */
export function useProperties(instance: ElementInstance, names: readonly string[]): AuthorValue[] {
  const values = () => names.map((name) => evaluate_property(instance, name));
  return useFollowing(values, [instance, ...names]) ?? none;
}

/** What a component knows, for reactive functions to read: they wait while the result is nothing. */
export function useMemoBox<T>(
  fn: () => T | null | undefined,
  dependencies: Dependencies,
): Box<T | undefined> {
  const [held] = useState(() => ({
    box: Box<T | undefined>(undefined, true),
    dependencies: undefined as Dependencies | undefined,
  }));
  if (!held.dependencies || !are_same(held.dependencies, dependencies)) {
    held.dependencies = dependencies;
    const value = fn();
    if (value == null) held.box(undefined, true);
    else held.box.set(value);
  }
  return held.box;
}

/** The function's value for the UI thread, whose changes don't redraw the component. */
export function useWatcherSV<T>(
  fn: () => T,
  dependencies: Dependencies,
  initial: T,
): SharedValue<T> {
  const hear = (value = initial) => shared.set(value);
  const value = useFollowing(fn, dependencies, { hear }) ?? initial;
  const shared = useSharedValue(value);
  useLayoutEffect(() => shared.set(value), [value, ...dependencies]);
  return shared;
}
