import { stand_ins } from './stand_ins';

const device = stand_ins({
  /** Browsers keep their back button to themselves. */
  watch_back_button:
    (_answer: () => boolean): (() => void) =>
    () => {},
});

export const watch_back_button = (answer: () => boolean): (() => void) =>
  device.watch_back_button(answer);
