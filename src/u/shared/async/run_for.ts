import type { KeyBase } from './keys';

interface State<Reader> {
  CurrentAutoRun: Reader | null;
  CurrentNotReadyCatcher: KeyBase[] | null;
}

/** For the state of one core: runs functions as a part of the given computation, or of none. */
export function make_run_for<Reader>(state: State<Reader>) {
  return function run_for<T>(reader: Reader | null, catcher: KeyBase[] | null, fn: () => T): T {
    const { CurrentAutoRun, CurrentNotReadyCatcher } = state;
    state.CurrentAutoRun = reader;
    state.CurrentNotReadyCatcher = catcher;
    try {
      return fn();
    } finally {
      state.CurrentAutoRun = CurrentAutoRun;
      state.CurrentNotReadyCatcher = CurrentNotReadyCatcher;
    }
  };
}
