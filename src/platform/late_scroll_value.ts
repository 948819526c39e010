import { Animated } from 'react-native';
import { Animated as late } from './late_animations';

/**
 * Bundled in place of the animations where scrolling views and lists ask for them. Only headers that stick to
 * the top read how far a list is scrolled, and those need it at once.
 */
const animations = {
  Value: late.Value,
  event: (...asked: Parameters<typeof Animated.event>) => Animated.event(...asked),
  attachNativeEvent: (...asked: Parameters<typeof Animated.attachNativeEvent>) =>
    Animated.attachNativeEvent(...asked),
};
export default animations;
export { animations as Animated };
