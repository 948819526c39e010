/*
 * Moves a shared value with the keyboard, in the keyboard's own easing and duration, so that views
 * can make way for it. On Android the height that the keyboard goes to is also kept in React
 * state, from which the least height of short content follows; elsewhere that state stays 0.
 */
import { useCallback, useMemo, useRef, useState } from 'react';
import { type LayoutChangeEvent, Platform } from 'react-native';
import { useAnimatedReaction, useSharedValue } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { useKeyboard, withKeyboardEasing } from '@/native/keyboard';
import { useScreenDimensions } from '../hooks/screen';
import type { KeyboardScope } from '../scopes/KeyboardContext';

const is_android = Platform.OS === 'android';

/** How a view makes way for the keyboard. */
export function usePageKeyboard(): {
  scope: KeyboardScope;
  /** Keeps short content scrollable while the keyboard is there. */
  least_height: number | undefined;
  measure_content: ((event: LayoutChangeEvent) => void) | undefined;
} {
  const keyboard = useKeyboard();
  const { state, height, animationDuration, animationEasing, shouldHandleKeyboardEvents } =
    keyboard;
  const keyboardAdjustment = useSharedValue(0);
  const [keyboard_height, set_keyboard_height] = useState(0);
  useAnimatedReaction(
    () => (state.get() === 'hidden' ? 0 : state.get() && height.get()),
    (target, previous) => {
      // The target is undefined as long as the keyboard's state is, and then nothing moves.
      if (target === undefined || target === previous) return;
      const [easing, duration] = [animationEasing.get(), animationDuration.get()];
      keyboardAdjustment.set(withKeyboardEasing(target, easing, duration));
      // State can only be set on the React Native thread, while this reaction runs on the UI
      // thread.
      if (is_android) scheduleOnRN(set_keyboard_height, target);
    },
  );

  const window_height = useScreenDimensions().height;
  const content_height = useRef(0);
  const measure_content = useCallback(
    (event: LayoutChangeEvent) => {
      // Layouts that come while the keyboard is up are ignored, as the least height may have
      // stretched them.
      if (!keyboard_height) content_height.current = event.nativeEvent.layout.height;
    },
    [keyboard_height],
  );
  // With a window of 800 and a keyboard of 300, content of 500 gets a least height of 1100;
  // content of 900 gets none.
  const is_short = keyboard_height > 0 && content_height.current <= window_height;
  const scope = useMemo(
    () => ({ shouldHandleKeyboardEvents, keyboardAdjustment }),
    [shouldHandleKeyboardEvents, keyboardAdjustment],
  );
  return {
    scope,
    least_height: is_short ? window_height + keyboard_height : undefined,
    measure_content: is_android ? measure_content : undefined,
  };
}
