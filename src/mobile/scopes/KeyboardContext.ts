import { createContext, useContext, useEffect } from 'react';
import type { SharedValue } from 'react-native-reanimated';

export interface KeyboardScope {
  shouldHandleKeyboardEvents: unknown;
  /** How much of the view the keyboard covers now, in points. */
  keyboardAdjustment: SharedValue<number>;
  /** Has the view follow the keyboard, unless the function that it gives is called before. */
  make_room(): () => void;
}

/** Of the view around a component. */
export const KeyboardContext = createContext<KeyboardScope | undefined>(undefined);

/** For whatever may be typed into: most views hold nothing of the kind. */
export function useRoomForKeyboard(): void {
  const scope = useContext(KeyboardContext);
  useEffect(() => scope?.make_room(), [scope]);
}
