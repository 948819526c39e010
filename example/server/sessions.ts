import { createHash, randomBytes } from 'node:crypto';
import type { Store } from './store.ts';

export type Sessions = ReturnType<typeof sessions>;

interface Session {
  user_id: string;
}

const COOKIE = 'example_live_u2main';
const A_YEAR = 365 * 24 * 60 * 60;

/** Where the session of a cookie is kept. The store tells nobody how to come in as somebody else. */
export const key_of_cookie = (cookie: string): string =>
  createHash('sha256')
    .update(cookie.slice(cookie.indexOf('=') + 1))
    .digest('hex');

/** Who is signed in. A phone is known by the cookie that its session was given, and by nothing else. */
export function sessions(store: Store) {
  const kept = store.kept<Session>('session');

  const key_of = (request: Request): string | undefined =>
    (request.headers.get('cookie') ?? '')
      .split(/; */)
      .map(key_of_cookie)
      .find((key) => kept.get(key));

  return {
    /** Signs the user in and gives the `Cookie` header of the session. */
    open(user_id: string): string {
      const cookie = `${COOKIE}=${randomBytes(24).toString('base64url')}`;
      kept.put(key_of_cookie(cookie), { user_id });
      return cookie;
    },
    /** The user who asks; nobody, when no session's cookie comes with the request. */
    user(request: Request): string | undefined {
      const key = key_of(request);
      return key && kept.get(key)?.user_id;
    },
    close(request: Request): void {
      const key = key_of(request);
      if (key) kept.drop(key);
    },
    /** Ends the session of that key. Tells whether there was one. */
    end(key: string): boolean {
      const is_open = !!kept.get(key);
      kept.drop(key);
      return is_open;
    },
    /** Ends the user's sessions, but not the one that asks. */
    close_all(user_id: string, request?: Request): void {
      const own = request && key_of(request);
      for (const [key, session] of kept.under('')) {
        if (session.user_id === user_id && key !== own) kept.drop(key);
      }
    },
  };
}

/** The `Set-Cookie` header that gives a phone the session, or takes its session away. */
export function set_cookie(request: Request, cookie: string | undefined, stays = true): string {
  const life = cookie ? (stays ? `; Max-Age=${A_YEAR}` : '') : '; Max-Age=0';
  const secure = request.url.startsWith('https:') ? '; Secure' : '';
  return `${cookie ?? `${COOKIE}=`}; Path=/; HttpOnly; SameSite=Lax${secure}${life}`;
}
