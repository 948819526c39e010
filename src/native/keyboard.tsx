import { useCallback } from 'react';
import { Platform } from 'react-native';
import { type SharedValue, useSharedValue } from 'react-native-reanimated';
import { type KeyboardMove, useKeyboardMoves } from '@/platform/keyboard';

export { KeyboardContext } from '@/mobile/scopes/KeyboardContext';

export type KeyboardEasing = 'spring' | 'slowing';

interface Keyboard {
  /** Unset until the keyboard is first seen. */
  state: SharedValue<'hidden' | 'shown' | undefined>;
  /** Where it is or goes, in points. */
  height: SharedValue<number>;
  animationDuration: SharedValue<number>;
  animationEasing: SharedValue<KeyboardEasing>;
  shouldHandleKeyboardEvents: boolean;
}

/** The keyboard of the device, for the UI thread. */
export function useKeyboard(): Keyboard {
  const state = useSharedValue<'hidden' | 'shown' | undefined>(undefined);
  const height = useSharedValue(0);
  const animationDuration = useSharedValue(0);
  const animationEasing = useSharedValue<KeyboardEasing>(system_easing);
  const follow = useCallback((move: KeyboardMove) => {
    'worklet';
    // First, since who follows the state and the height reads it.
    animationDuration.set(move.duration);
    height.set(move.height);
    state.set(move.height > 0 ? 'shown' : 'hidden');
  }, []);
  useKeyboardMoves(follow);
  return { state, height, animationDuration, animationEasing, shouldHandleKeyboardEvents: true };
}

const system_easing: KeyboardEasing = Platform.OS === 'ios' ? 'spring' : 'slowing';

/** A text input outside of sheets, which have one of their own. */
export { TextInput as KeyboardAwareInput } from 'react-native';
export { withKeyboardEasing } from './keyboard_easing';
