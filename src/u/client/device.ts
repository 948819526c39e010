import { on_native_app } from '@/u/shared/run_environment';

/** Whether a web page runs in the browser of a phone or a tablet. */
export function is_on_mobile_or_tablet(): boolean {
  if (on_native_app()) return false;
  const { userAgent, maxTouchPoints } = navigator;
  // A tablet may call itself a Macintosh, which has no touch screen.
  const is_tablet = /Macintosh/.test(userAgent) && maxTouchPoints > 1;
  return is_tablet || /Android|iPhone|iPad|iPod|Mobile/.test(userAgent);
}

/** Whether the page was opened from a file, as in an app that wraps it for phones. */
export const on_phonegap = (): boolean =>
  !on_native_app() && !!globalThis.location?.href.includes('file://');
