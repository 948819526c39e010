import { type Key, MakeKey } from '@/u/shared/async/k_async';
import type { ElementInstance } from '.';

/** The bits of an instance's `status`. They are only ever added. */
export const lifecycle_statuses = {
  NONE: 0,
  CONSTRUCTED: 1,
  REGISTERED: 2,
  HAS_SKELETON: 4,
  DRAWN: 8,
  CHILDREN_REGISTERED: 16,
  CHILDREN_DEFERRED: 32,
  CHILDREN_DRAWN: 64,
  SOLID_INITIALIZED: 128,
  CHILDREN_BEING_REGISTERED: 256,
} as const;

/** Every step of the life that somebody may wait for. Most instances are never waited for. */
const key_names = {
  become_visible: () => 'Become Visible Key',
  setup_sizing: () => 'setup sizing key',
  skeleton_ready: (instance: ElementInstance) => `_our_skeleton_ready_${instance.toUniqueString()}`,
  component: () => 'component on the screen',
  children_drawn: (instance: ElementInstance) => `_our_children_drawn_${instance.toUniqueString()}`,
  children_registered: () => '_our_children_registered',
  is_ready: () => '_self_ready',
};

export type Step = keyof typeof key_names;
export type StepKeys = { [step in Step]?: Key };

export function key_of(instance: ElementInstance, step: Step): Key {
  instance._keys ??= {};
  instance._keys[step] ??= MakeKey(null, () => key_names[step](instance));
  return instance._keys[step];
}

/** Turns the key where somebody has asked for it. */
export function reach(instance: ElementInstance, step: Step): void {
  instance._keys?.[step]?.turn();
}
