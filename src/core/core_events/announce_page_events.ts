import type { ElementInstance } from '@/core/element_instance';
import { or_throw } from '@/lib';
import { wait_for_updates } from '@/u/shared/async/autorun';

/** Milliseconds in which a view, or what depends on the user, can be drawn. */
const TIME_TO_DRAW = 500;

/** Starts the workflows that wait for the view, or for its user. Gives what ends the latter. */
export function announce_page_events(page: ElementInstance): () => void {
  const announce = (event: string) =>
    page.setTimeout(() => page.message('announce_page_event', event), TIME_TO_DRAW);
  const tell_login = (logged_in: boolean) => announce(logged_in ? 'LoggedIn' : 'LoggedOut');

  page.register_workflows(page.element.events());
  announce('PageLoaded');

  const { user } = or_throw();
  let has_left = false;
  wait_for_updates(() => {
    if (has_left) return;
    user.on_logged_in_status(tell_login);
    const status = user.get_logged_in_status();
    if (status) tell_login(status.loggedIn);
  });
  return () => {
    has_left = true;
    user.off_logged_in_status(tell_login);
  };
}
