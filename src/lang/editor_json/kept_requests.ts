import { log } from '@/logger';
import { may_hold_secrets } from '@/shared/version_control/changelog_validation';

/*
 * Edits that wait to be saved while the author loads the page anew. The browser keeps them for the next
 * page in the same tab.
 */

interface KeptRequest {
  name: string;
  body: { changes?: { path_array?: readonly string[] }[] };
}

const key_of = (queue: string) => `unsaved_edits_${queue}`;

/** Passwords and keys are not written down. */
const may_be_kept = ({ body }: KeptRequest) =>
  !body.changes?.some(({ path_array }) => path_array && may_hold_secrets(path_array.join('.')));

export function keep_requests(queue: string, requests: readonly KeptRequest[]): void {
  const kept = requests.filter(may_be_kept).map(({ name, body }) => ({ name, body }));
  try {
    if (kept.length) sessionStorage.setItem(key_of(queue), JSON.stringify(kept));
    // The page may have been left before, and brought back as it was.
    else sessionStorage.removeItem(key_of(queue));
  } catch (failure) {
    log(failure);
  }
}

export function take_kept_requests(queue: string): KeptRequest[] {
  try {
    const kept = sessionStorage.getItem(key_of(queue));
    sessionStorage.removeItem(key_of(queue));
    return JSON.parse(kept ?? '[]');
  } catch (failure) {
    log(failure);
    return [];
  }
}
