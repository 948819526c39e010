import type { Instance } from '@/lang/evaluation/instance';

/*
 * What an open view shows may follow a change a moment later while another view lies over it: then the
 * one that is seen needn't wait for all those beneath.
 */

const covers = new WeakMap<Instance, () => boolean>();

/** For whoever draws the element at a place of its own: whether nobody can see that now. */
export const set_cover = (instance: Instance, is_covered: () => boolean) =>
  void covers.set(instance, is_covered);

/** Whether nobody can see the element, wherever its view is scrolled to. */
export function is_covered(instance: Instance): boolean {
  let at: Instance | null | undefined = instance;
  while (at) {
    const answer = covers.get(at);
    if (answer) return answer();
    at = at.parent();
  }
  return false;
}
