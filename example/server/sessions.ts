import { createHash, randomBytes } from 'node:crypto';
import type { Store } from './store.ts';

export type Sessions = ReturnType<typeof sessions>;

interface Session {
  user_id: string;
  /** Milliseconds since the epoch. */
  until: number;
}

const COOKIE = 'example_live_u2main';
/** In seconds, as phones keep it. */
const A_YEAR = 365 * 24 * 60 * 60;

/**
 * Browsers take a name that begins so from this host alone, and by HTTPS: other apps of the platform may
 * set cookies for the domain that all of them share.
 */
const OWN_HOST = '__Host-';

const name_at = (address: string): string =>
  address.startsWith('https:') ? OWN_HOST + COOKIE : COOKIE;

/** Where the session of a cookie is kept. The store tells nobody how to come in as somebody else. */
export const key_of_cookie = (cookie: string): string =>
  createHash('sha256')
    .update(cookie.slice(cookie.indexOf('=') + 1))
    .digest('hex');

/** Apps have no other's cookies, and may hold one from before it had the longer name. */
function is_own(cookie: string, { url, headers }: Request): boolean {
  const is_browser = headers.has('sec-fetch-site');
  return cookie.startsWith(`${name_at(url)}=`) || (!is_browser && cookie.startsWith(`${COOKIE}=`));
}

/** Who is signed in. A phone is known by the cookie that its session was given, and by nothing else. */
export function sessions(store: Store) {
  const kept = store.kept<Session>('session');
  const new_end = () => Date.now() + A_YEAR * 1000;
  for (const [key, session] of kept.under('')) {
    if (!session.until) kept.put(key, { ...session, until: new_end() });
    else if (session.until < Date.now()) kept.drop(key);
  }

  const session_of = (key: string): Session | undefined => {
    const session = kept.get(key);
    return session && session.until > Date.now() ? session : undefined;
  };
  const key_of = (request: Request): string | undefined =>
    (request.headers.get('cookie') ?? '')
      .split(/; */)
      .filter((cookie) => is_own(cookie, request))
      .map(key_of_cookie)
      .find(session_of);

  return {
    /** Signs the user in at that address of the server, and gives the `Cookie` header of the session. */
    open(user_id: string, address = ''): string {
      const cookie = `${name_at(address)}=${randomBytes(24).toString('base64url')}`;
      kept.put(key_of_cookie(cookie), { user_id, until: new_end() });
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
      const is_open = !!session_of(key);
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
export function set_cookie({ url }: Request, cookie: string | undefined, stays = true): string {
  const life = cookie ? (stays ? `; Max-Age=${A_YEAR}` : '') : '; Max-Age=0';
  const secure = url.startsWith('https:') ? '; Secure' : '';
  return `${cookie ?? `${name_at(url)}=`}; Path=/; HttpOnly; SameSite=Lax${secure}${life}`;
}
