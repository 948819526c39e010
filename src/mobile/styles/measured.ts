import type { ElementInstance } from '@/core/element_instance';
import { ReactiveGlobalState } from '@/u/shared/async/reactive_state';
import { get_or_make } from '@/u/shared/get_or_make';

/** What a computation has of the graph that it stands in. */
interface Follower {
  alive(): boolean;
  updateIfNecessary(): void;
}

const followers = new WeakMap<ElementInstance, Set<Follower>>();

/**
 * The width of an element, for the placement of what it holds. The placement follows at once, so that
 * no frame shows it where it was.
 */
export function follow_width(instance: ElementInstance): number {
  get_or_make(followers, instance, () => new Set()).add(
    ReactiveGlobalState.CurrentAutoRun as unknown as Follower,
  );
  return instance.current_width();
}

/** What expressions read as the element's size. */
export function tell_size(instance: ElementInstance, width: number, height: number): void {
  instance.state('current_width', width);
  instance.state('current_height', height);
  instance.setup_sizing_key.turn();
  const known = followers.get(instance);
  for (const follower of known ?? []) {
    if (follower.alive()) follower.updateIfNecessary();
    else known?.delete(follower);
  }
}
