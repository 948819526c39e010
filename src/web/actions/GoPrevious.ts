/*
 * Steps back in the browser's history once wait_for_safe allows it, and then calls back.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { or_throw } from '@/lib';

export const GoPrevious: Partial<ActionDefinition> = {
  run(_action, _properties, context, callback) {
    or_throw().workflow.wait_for_safe(context, () => {
      window.history.back();
      callback();
    });
  },
};
