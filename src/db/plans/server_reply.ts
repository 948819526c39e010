import { ensure_kestro_error } from '@/u/shared/errors';
import type { PlanLoadResult } from './plan_kind';

type Loaded = (error: unknown, result?: PlanLoadResult) => void;

/** What can't be read in a reply is a failure of the load: nobody waits for it for ever. */
export const read_reply =
  <Reply>(callback: Loaded, read: (reply: Reply) => PlanLoadResult) =>
  (error: unknown, reply?: Reply): void => {
    let result: PlanLoadResult | undefined;
    let failure = error;
    try {
      if (!error) result = read(reply as Reply);
    } catch (thrown) {
      failure = ensure_kestro_error(thrown);
    }
    callback(failure, result);
  };
