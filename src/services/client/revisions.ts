import { watchChanges } from '@/client/watchChanges';
import { MINUTE_MS, SECOND_MS } from '@/constants/time';
import { or_throw } from '@/lib';
import { getItem, removeItem, setItem } from '@/mobile/local_storage';

/** What phones and web pages do differently. */
interface Shell {
  restart(): void;
  /** Whether a user is in the middle of something that would be gone. */
  is_in_use(): boolean;
  /** The native host, which may know how to load what is new. */
  host?(): { needsRefresh?(): void } | undefined;
  /** Has newer app data downloaded, and tells whether the device has some. */
  has_newer?(): Promise<boolean>;
}

/** Where the device keeps for which revision it has restarted last. */
const note_of = (announced: string) => `refreshed_for_${announced}`;

/**
 * When the app or the platform has moved on, the host loads what is new. Until then workflows that
 * need the server are refused. Without a host that does it the app restarts itself.
 *
 * For a new version of the app it first waits until that is on the device, and nobody loses anything
 * by the restart: until then the server goes on with the old version. Where a restart alone can bring
 * what is new, it is tried again only for another revision than the one that the last restart has failed to bring.
 */
export function follow_revisions(shell: Shell): void {
  const restart_in_peace = () => when_nothing_is_lost(shell);
  const look = shell.has_newer && look_until(shell.has_newer, restart_in_peace);
  // Read before other windows of the browser restart, too.
  const tried = new Map(
    ['last change', 'breaking revision'].map((one) => [one, getItem(note_of(one))]),
  );
  // It has come. The app's author may go on from it, and back to it.
  const running = String(or_throw().app().last_change());
  if (tried.get('last change') === running) removeItem(note_of('last change'));

  watchChanges(null, (announced, revision) => {
    const host = shell.host?.();
    const is_app = announced === 'last change';
    if (!host?.needsRefresh) {
      if (is_app && look) {
        look();
        return;
      }
      if (tried.get(announced) === revision) return;
      tried.set(announced, revision);
      setItem(note_of(announced), revision);
      if (is_app) {
        restart_in_peace();
        return;
      }
    }
    console.log('Got bad revision');
    or_throw().workflow.bad_revision = true;
    if (host?.needsRefresh) host.needsRefresh();
    else setTimeout(shell.restart, SECOND_MS);
  });
}

const FIRST_PAUSE = 10 * SECOND_MS;
const LONGEST_PAUSE = 15 * MINUTE_MS;

/** Gives a function that starts the search: at once, then less and less often until it finds something. */
function look_until(is_found: () => Promise<boolean>, found: () => void): () => void {
  let pause = FIRST_PAUSE;
  let next: ReturnType<typeof setTimeout> | undefined;
  let last = Promise.resolve();

  async function look(): Promise<void> {
    clearTimeout(next);
    if (await is_found()) {
      found();
      return;
    }
    next = setTimeout(look_again, pause);
    pause = Math.min(2 * pause, LONGEST_PAUSE);
  }
  // One after the other: what is announced meanwhile may be newer still.
  const look_again = () => {
    last = last.then(look);
  };
  return () => {
    pause = FIRST_PAUSE;
    look_again();
  };
}

let waiting: ReturnType<typeof setTimeout> | undefined;

/** Restarts while no workflow runs, nothing waits to be sent, and nobody has anything in hand. */
function when_nothing_is_lost(shell: Shell): void {
  clearTimeout(waiting);
  const { workflow, location } = or_throw();
  const is_idle =
    workflow.everything_completed.is_turned() &&
    workflow.all_sent_to_server.is_turned() &&
    location.open_requests.is_turned();
  if (is_idle && !shell.is_in_use()) shell.restart();
  else waiting = setTimeout(() => when_nothing_is_lost(shell), SECOND_MS);
}
