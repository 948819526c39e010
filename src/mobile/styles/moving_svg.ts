import Animated from 'react-native-reanimated';
import { Svg } from 'react-native-svg';

/** In a module of its own, which runs with the first icon that moves. */
export const MovingSvg = Animated.createAnimatedComponent(Svg);
