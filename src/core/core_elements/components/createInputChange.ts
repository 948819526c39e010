import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import { onAfterMount } from './autorun_hooks';

/** Calls back with each value that doesn't come from the user, as long as the component stands. */
export function createInputChange(
  instance: ElementInstance,
  apply: (value: AuthorValue) => void,
): void {
  onAfterMount(() => {
    const following = instance.autorun(() => {
      if (!instance.state('has_been_changed')) apply(instance.state('value'));
    });
    return () => following.destroy();
  });
}
export default createInputChange;
