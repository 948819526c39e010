import { watch } from '@/client/notifier_client';
import { LastChangeTopic } from '@/constants/notifier_topics';
import { get_or_make } from '@/u/shared/get_or_make';

/** Told of the version's new last change, and when the server recorded it. */
type Callback = (version: string, last_change: string, recorded_at?: number) => void;

/**
 * The callbacks of each version, each under its code: who registers the same code twice is told once. A
 * table stays when it is empty, and tells that the version is being watched.
 */
const watched = new Map<string, Map<string, Callback>>();

/** Gives the way to end it, which answers whether the callback was registered. */
export function watch_version_changes(
  appname: string,
  version: string,
  callback: Callback,
): () => boolean {
  const callbacks = get_or_make(watched, `${appname}/${version}`, () => {
    const made = new Map<string, Callback>();
    watch(
      [LastChangeTopic, appname, version],
      () => 0,
      (notice) => {
        if (notice.stale) return;
        for (const tell of made.values()) tell(version, notice.message ?? '', notice.version);
      },
    );
    return made;
  });
  const code = String(callback);
  if (!callbacks.has(code)) callbacks.set(code, callback);
  return () => callbacks.delete(code);
}
