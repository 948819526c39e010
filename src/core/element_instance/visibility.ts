import { log } from '@/logger';
import { Dependency } from '@/u/shared/async/dependency';
import { run_outside } from '@/u/shared/async/reactive_state';
import { OwnerError } from '@/u/shared/errors';
import type { ElementInstance } from '.';
import { reach } from './lifecycle';
import { column_is_visible, update_column } from './table_cells';

/*
 * An element has a wish of its own to be shown, `_is_visible_me`. Whether it is visible follows from
 * that and from what holds it: `_is_visible`, which is null until somebody asks.
 */

export function is_visible(instance: ElementInstance, untracked: boolean): boolean {
  if (instance.evaluating_visibility) {
    const name = instance.element.get_name(true);
    throw new OwnerError(`Recursion when evaluating visibility on element "${name}"`);
  }
  instance._update_visible();
  if (!untracked) {
    instance._is_visible_dependency ??= Dependency();
    instance._is_visible_dependency.register();
  }
  return !!instance._is_visible;
}

/** Computes it anew and, where it has changed, that of everything below. */
export function update_visible(instance: ElementInstance): void {
  const now = compute(instance);
  if (now === instance._is_visible) return;
  instance._is_visible = now;

  // What lies below counts as hidden until its own turn comes.
  instance._setting_visible = true;
  const waiting = instance._is_visible_cbs;
  instance._is_visible_cbs = undefined;
  waiting?.forEach(call);
  if (now && !instance.has_been_visible) {
    instance.has_been_visible = true;
    reach(instance, 'become_visible');
  }
  instance._setting_visible = false;

  const children = instance.current_children;
  for (let at = 0; at < children.length; at++) children[at]?._update_visible();
  update_column(instance);
  instance._is_visible_dependency?.invalidate();
}

function call(callback: () => void): void {
  try {
    run_outside(callback);
  } catch (failure) {
    log(failure);
  }
}

function compute(instance: ElementInstance): boolean {
  if (!instance._is_visible_me || !instance.is_placed) return false;
  const parent = instance.parent();
  if (!parent) return true;
  if (parent._is_visible === null) parent._update_visible();
  const is_shown = (parent._is_visible && !parent._setting_visible) || stands_apart(instance);
  return is_shown && column_is_visible(instance);
}

/** Such an element follows only its own wish. */
const stands_apart = ({ element }: ElementInstance): boolean =>
  !element.added_to_container() && element.type() !== 'GroupItem';

export function wait_for_visible_lite(
  instance: ElementInstance,
  callback: () => void,
  no_shortcut: boolean,
): void {
  if (instance.is_destroyed()) return;
  if ((instance.thumbnail_mode() && !no_shortcut) || instance.is_visible(true)) {
    callback();
    return;
  }
  instance._is_visible_cbs ??= [];
  instance._is_visible_cbs.push(callback);
}

/** An element animates while anything that holds it does. */
export function update_animating(instance: ElementInstance): void {
  const now = instance._is_animating_me || !!instance.parent()?._is_animating;
  if (now === instance._is_animating) return;
  instance._is_animating = now;
  for (const child of instance.current_children) child._update_animating();
  instance._is_animating_dependency?.invalidate();
}
