import type { ElementInstance } from '@/core/element_instance';
import type { ActionDefinition } from '@/lang/contracts/action';
import { log } from '@/logger';
import { find_target } from './find_target';

export const field_names_for_show_hide_action = { element_id: {} };

/** The work of an action that shows or hides its element. The workflow goes on without the element. */
export const change_visibility =
  (change: (target: ElementInstance) => void): NonNullable<ActionDefinition['run']> =>
  (_action, { element_id }, { element }, callback) => {
    find_target(element, element_id).callback((error, found) => {
      if (error) log(error);
      if (found && may_change(found.target)) change(found.target);
      callback();
    });
  };

/** What lies in a group that nobody has seen yet keeps the visibility with which the view began. */
function may_change(target: ElementInstance): boolean {
  const parent = target.parent();
  return !target.element.added_to_container() || !parent || parent._has_become_visible.is_turned();
}
