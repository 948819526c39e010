import type { QueryNode } from '@/db/db';
import { merge_nested, of_several_inputs } from './combined';
import { gather } from './gather';
import type { PlanKind } from './plan_kind';

/** Lists one after another. */
export const Concat: PlanKind = {
  ...of_several_inputs,
  simplify: merge_nested,
  fn({ prevs = [] }, from) {
    let next = 0;
    let input: ReturnType<typeof this.iterate> | undefined;
    return gather(from, () => {
      while (true) {
        const batch = input?.();
        if (batch) return batch;
        if (next >= prevs.length) return null;
        input = this.iterate(prevs[next++] as QueryNode);
      }
    });
  },
};
