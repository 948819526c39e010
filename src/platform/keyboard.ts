import { type HostInstance, TextInput } from 'react-native';
import { KeyboardProvider, useGenericKeyboardHandler } from 'react-native-keyboard-controller';

/** Goes around everything that follows the keyboard. */
export { KeyboardProvider };

export interface KeyboardMove {
  /** Where it goes, in points; 0 when it goes away. */
  height: number;
  /** Milliseconds. */
  duration: number;
}

/** Tells of each move as it begins, and of where it ended. The function is a worklet. */
export function useKeyboardMoves(hear: (move: KeyboardMove) => void): void {
  useGenericKeyboardHandler(
    {
      onStart: (move) => {
        'worklet';
        hear(move);
      },
      onEnd: (move) => {
        'worklet';
        hear(move);
      },
    },
    [hear],
  );
}

/** The field that somebody types into. */
export const focused_field = (): HostInstance | undefined =>
  TextInput.State.currentlyFocusedInput() ?? undefined;
