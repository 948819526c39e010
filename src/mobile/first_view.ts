import { begin_idle_work, work_when_idle } from './idle';
import { mark } from './marks';

let is_drawn = false;

/**
 * Runs it when the first view is on the screen: what nobody waits for must hold up neither that nor the view's
 * data. The function that it gives takes it back.
 */
export const after_first_view = (run: () => void): (() => void) =>
  work_when_idle(() => {
    run();
    return false;
  });

/** To be called when a view has been drawn; `painted` is for the first one, once it can be seen. */
export function view_drawn(painted: () => void): void {
  if (is_drawn) return;
  is_drawn = true;
  // A frame is painted behind what was asked for before it.
  requestAnimationFrame(() =>
    setTimeout(() => {
      mark('first view');
      painted();
      begin_idle_work();
    }),
  );
}
