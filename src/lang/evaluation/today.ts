import { on_visibility_change } from '@/platform/visibility';
import { Box } from '@/u/shared/async/autorun';
import { timestamp } from '@/u/shared/dates';
import { on_server } from '@/u/shared/run_environment';

const midnight = (days_from_now = 0): number => {
  const now = new Date(timestamp());
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() + days_from_now).getTime();
};

const today = Box(0);
let is_followed = false;

/**
 * For whoever asks what time it is. An app stays open for days, on a counter also at night: he runs again
 * when another day has begun, or when the user comes back on one.
 */
export function read_today(): void {
  if (on_server()) return;
  if (!is_followed) {
    is_followed = true;
    today.set(midnight());
    on_visibility_change((is_visible) => {
      if (is_visible) today.set(midnight());
    });
    wait_for_midnight();
  }
  today();
}

function wait_for_midnight(): void {
  setTimeout(() => {
    today.set(midnight());
    wait_for_midnight();
  }, midnight(1) - timestamp());
}
