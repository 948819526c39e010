import { after_first_view } from './first_view';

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

const waiting: Array<() => void> = [];
let are_there = false;

/** To be called once, by the start. */
export const load_animations = (): void => after_first_view(() => void setTimeout(go_on));

function go_on(): void {
  const piece = pieces.shift();
  if (piece) {
    setTimeout(go_on);
    piece();
    return;
  }
  are_there = true;
  for (const run of waiting.splice(0)) run();
}

/** Runs it as soon as nobody waits for the libraries any more. */
export function when_things_can_move(run: () => void): void {
  if (are_there) run();
  else waiting.push(run);
}
