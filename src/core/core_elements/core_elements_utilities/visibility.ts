import type { ElementInstance } from '@/core/element_instance';
import type { FieldRecord } from '@/lang/contracts/fields';
import { on_property_change } from '@/lang/evaluation/element_eval';
import { WaitFor } from '@/u/shared/async/k_async';

export const visibility_field_names: Record<string, FieldRecord> = {
  is_visible: { default: true },
};

/** Keeps the element shown or hidden as its property says, also against what workflows did before. */
export function follow_visibility(instance: ElementInstance): void {
  let is_waiting = false;
  on_property_change(instance, 'is_visible', (value) => {
    const is_visible = !!value;
    // So begins nearly every element, and nothing is left to do for it.
    if (is_visible === instance._is_visible_me && instance._has_been_hidden === null) return;
    instance._is_visible_me = is_visible;
    instance._update_visible();
    if (is_waiting) return;
    is_waiting = true;
    when_drawn(instance, () => {
      is_waiting = false;
      if (instance.is_destroyed()) return;
      if (instance._is_visible_me) instance.do_show();
      else if (instance.is_drawn) instance.do_hide();
    });
  });
}

/** By then more changes may have come: the callback reads the last one. */
function when_drawn(instance: ElementInstance, callback: () => void): void {
  WaitFor(instance.get_skeleton_ready_key(), () => {
    const parent = instance.parent();
    if (parent) WaitFor(parent._has_become_visible, callback);
    else callback();
  });
}
