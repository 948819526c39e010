import type { KeyBase } from './keys';
import { make_run_for } from './run_for';

/** What reads in the older core. Each source forgets it when it tells it of a change. */
export interface Reader {
  readonly id: string;
  /** Sources drop it when they next clean up. */
  _is_destroyed: boolean;
  /** Set by the first source that it reads: without one nothing can change for it. */
  _has_dependency?: boolean;
  invalidate(): void;
  add_sub?(child: { destroy(): void }): void;
  stop_tracking?(): void;
  misses?(key: KeyBase): void;
}

/** In which computation every reactive operation of the older core runs. */
export const ReactiveGlobalState: {
  CurrentAutoRun: Reader | null;
  CurrentNotReadyCatcher: KeyBase[] | null;
  server_connection_problems: boolean;
} = {
  CurrentAutoRun: null,
  CurrentNotReadyCatcher: null,
  server_connection_problems: false,
};

export const run_for = make_run_for<Reader>(ReactiveGlobalState);
export const run_outside = <T>(fn: () => T): T => run_for(null, null, fn);
