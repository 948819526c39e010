import { createContext } from 'react';
import type { SharedValue } from 'react-native-reanimated';

export interface SwipeableRow {
  /** How far the row is moved, in points; above 0 to the right. */
  shift: SharedValue<number>;
  /** The measured widths of the row's actions, by their ids. */
  widths: SharedValue<Record<string, number>>;
  /** From 0 to 1: how far the action of a full swipe covers the others. */
  actionExpansionFactor: SharedValue<number>;
  closeSwipeableContainer: () => void;
}

/** The row around a component that can be swiped aside. */
export const SwipeableElementWrapperContext = createContext<SwipeableRow | undefined>(undefined);
