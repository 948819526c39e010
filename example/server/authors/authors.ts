import { randomBytes } from 'node:crypto';
import { key_of_cookie } from '../accounts/sessions.ts';
import type { Store } from '../data/store.ts';
import { Refusal } from '../refusal.ts';

const COOKIE = 'example_author';

export type Authors = ReturnType<typeof authors>;

/** Who may change the app itself. No user of the app is one by that. */
export function authors(store: Store) {
  const kept = store.kept<true>('author');
  return {
    /** Gives the `Cookie` header with which the author's requests come. */
    open(): string {
      const cookie = `${COOKIE}=${randomBytes(24).toString('base64url')}`;
      kept.put(key_of_cookie(cookie), true);
      return cookie;
    },
    check(request: Request): void {
      const cookies = (request.headers.get('cookie') ?? '').split(/; */);
      if (cookies.some((cookie) => cookie.startsWith(COOKIE) && kept.get(key_of_cookie(cookie)))) {
        return;
      }
      throw new Refusal(401, 'Unauthorized', 'Only its author may edit the app');
    },
  };
}
