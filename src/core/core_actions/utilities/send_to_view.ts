import { ElementInstance } from '@/core/element_instance';
import type { ActionCallback } from '@/lang/contracts/action';
import { or_throw } from '@/lib';
import { OwnerError } from '@/u/shared/errors';

/**
 * Asks the view on which the workflow began to open another one. When its user has left that view,
 * and it is gone, the one that he sees is asked.
 */
export function send_to_view(
  element: unknown,
  message: 'push_page' | 'navigate_to_tab',
  view_id: string,
  options: { cb: ActionCallback; [option: string]: unknown },
): void {
  const view = or_throw().app().page(view_id);
  if (!view?.exists()) options.cb(new OwnerError('Missing mobile view'));
  else if (!(element instanceof ElementInstance)) options.cb(new OwnerError('Missing element'));
  else {
    const began_on = element.root_instance();
    const asked = began_on.destroy_started() ? or_throw().native_bridge.currentView : began_on;
    asked.message(message, view.id(), options);
  }
}
