import { log } from '@/logger';
import { mark } from './marks';

let is_drawn = false;
let is_over = false;
const waiting: Array<() => void> = [];

/** Runs it when the first view is on the screen: what nobody waits for must not hold that up. */
export function after_first_view(run: () => void): void {
  if (is_over) run();
  else waiting.push(run);
}

/** To be called when a view has been drawn; `painted` is for the first one, once it can be seen. */
export function view_drawn(painted: () => void): void {
  if (is_drawn) return;
  is_drawn = true;
  // A frame is painted behind what was asked for before it.
  requestAnimationFrame(() =>
    setTimeout(() => {
      mark('first view');
      painted();
      stop_waiting();
    }),
  );
}

/** To be called, too, when there will be no first view. Whatever fails, newer app data are looked for. */
export function stop_waiting(): void {
  is_over = true;
  for (const run of waiting.splice(0)) {
    try {
      run();
    } catch (failure) {
      log(failure);
    }
  }
}
