import { work_when_idle } from './idle';

/*
 * The libraries for animations and for what follows a finger are as large as all else that a start runs, and
 * hardly any first view moves. They run once it has been seen, in pieces, so that no touch waits for all of
 * them. Who needs them earlier just uses them.
 */

const animations = () => require('react-native-reanimated');

const pieces: Array<() => unknown> = [
  () => require('react-native-worklets'),
  animations,
  () => [animations().useAnimatedStyle, animations().withTiming, animations().default.View],
  () => require('react-native-gesture-handler').GestureDetector,
];

/** To be called once, by the start. What is to be done in idle time later finds them. */
export const load_animations = (): void =>
  void work_when_idle(() => {
    pieces.shift()?.();
    return pieces.length > 0;
  });
