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

const waiting: Array<() => void> = [];
let are_there = false;

/** To be called once, by the start. */
export const load_animations = (): void => void work_when_idle(run_piece);

function run_piece(): boolean {
  const piece = pieces.shift();
  if (piece) {
    piece();
    return true;
  }
  are_there = true;
  for (const run of waiting.splice(0)) run();
  return false;
}

/** Runs it as soon as nobody waits for the libraries any more. */
export function when_things_can_move(run: () => void): void {
  if (are_there) run();
  else waiting.push(run);
}
