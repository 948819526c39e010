import { ElementInstance } from '@/core/element_instance';
import type { ActionCallback } from '@/lang/contracts/action';
import { or_throw } from '@/lib';
import { OwnerError } from '@/u/shared/errors';

/** Asks the view on which the workflow began to open another one. */
export function send_to_view(
  element: unknown,
  message: 'push_page' | 'navigate_to_tab',
  view_id: string,
  options: { cb: ActionCallback; [option: string]: unknown },
): void {
  const view = or_throw().app().page(view_id);
  if (!view?.exists()) options.cb(new OwnerError('Missing mobile view'));
  else if (!(element instanceof ElementInstance)) options.cb(new OwnerError('Missing element'));
  else element.root_instance().message(message, view.id(), options);
}
