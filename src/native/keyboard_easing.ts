import { Easing, withSpring, withTiming } from 'react-native-reanimated';
import type { KeyboardEasing } from './keyboard';

/** An animation that keeps pace with the keyboard. Runs on the UI thread. */
export function withKeyboardEasing(
  target: number,
  easing: KeyboardEasing,
  duration: number,
): number {
  'worklet';
  if (!duration) return target;
  // The spring of the system's own keyboard, which knows no duration.
  if (easing === 'spring') {
    return withSpring(target, { mass: 3, stiffness: 1000, damping: 500, overshootClamping: true });
  }
  return withTiming(target, { duration, easing: Easing.bezierFn(0.2, 0, 0, 1) });
}
