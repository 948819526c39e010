import { alert } from '@/platform/alert';

/** The one release of iOS whose browser can't upload. */
const BROKEN_BUILD = '12A365';

let was_shown = false;

export function show_message_for_ios_8_upload_bug(): void {
  if (was_shown || !globalThis.navigator?.userAgent?.includes(BROKEN_BUILD)) return;
  was_shown = true;
  alert(
    "The iOS version you're using prevents you from uploading files, please upgrade your system and try again.",
  );
}
