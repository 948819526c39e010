import { createContext } from 'react';
import type { SharedValue } from 'react-native-reanimated';

export interface KeyboardScope {
  shouldHandleKeyboardEvents: unknown;
  /** How much of the view the keyboard covers now, in points. */
  keyboardAdjustment: SharedValue<number>;
}

/** Of the view around a component. */
export const KeyboardContext = createContext<KeyboardScope | undefined>(undefined);
