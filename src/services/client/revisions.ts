import { watchChanges } from '@/client/watchChanges';
import { SECOND_MS } from '@/constants/time';
import { or_throw } from '@/lib';
import { getItem, setItem } from '@/mobile/local_storage';

interface Host {
  needsRefresh?(): void;
}

/**
 * When the app or the platform has moved on, the host loads what is new. Until then workflows that
 * need the server are refused. Without a host that does it the app restarts itself, once for each
 * revision: it may be that nothing newer is to be had.
 */
export function follow_revisions(restart: () => void, get_host?: () => Host | undefined): void {
  watchChanges(null, (announced, revision) => {
    const host = get_host?.();
    const key = `refreshed_for_${announced}`;
    if (!host?.needsRefresh && getItem(key) === revision) return;
    console.log('Got bad revision');
    or_throw().workflow.bad_revision = true;
    if (host?.needsRefresh) {
      host.needsRefresh();
      return;
    }
    setItem(key, revision);
    setTimeout(restart, SECOND_MS);
  });
}
