import { hash, randomBytes } from 'node:crypto';
import { YEAR_MS, YEAR_S } from '../../../src/constants/time.ts';
import { A_MONTH, type Change, type Store } from '../data/store.ts';
import { hourly } from '../hourly.ts';
import { visitors } from './visitors.ts';

export type Sessions = ReturnType<typeof sessions>;

interface Session {
  user_id: string;
  /** Milliseconds since the epoch. */
  until: number;
  /** A code of the user's second factor was right here. */
  has_code?: boolean;
  /** What was written here before that, with the fields that name the user. Stored, they name nobody. */
  unsigned?: Change[];
}

/** Who asks. */
export interface Signed {
  /** In whose name things are read and changed. */
  user_id?: string;
  /** Has shown his password, and owes a code. Until then he may do what a visitor may. */
  owes_code?: string;
}

/** What is known of second factors. */
interface Codes {
  /** Whether the app asks the user for one. */
  is_asked(user_id: string): boolean;
  /** Whether whoever has the token is spared it for a while. */
  is_spared(user_id: string, token: string): boolean;
}
const no_codes: Codes = { is_asked: () => false, is_spared: () => false };

const COOKIE = 'example_live_u2main';
/** Outlasts the session: who signs in again is spared the code. */
const SPARED = 'example_live_u2spared';
/** Each request reads its session, so this can't grow at will. What is written beyond it stays nobody's. */
const MOST_UNSIGNED = 1000;

/**
 * Browsers take a name that begins so from this host alone, and by HTTPS: other apps of the platform may
 * set cookies for the domain that all of them share.
 */
const OWN_HOST = '__Host-';

const name_at = (address: string, name = COOKIE): string =>
  address.startsWith('https:') ? OWN_HOST + name : name;

/** Where the session of a cookie is kept. The store tells nobody how to come in as somebody else. */
export const key_of_cookie = (cookie: string): string =>
  hash('sha256', cookie.slice(cookie.indexOf('=') + 1));

/** Apps have no other's cookies, and may hold one from before it had the longer name. */
function is_own(cookie: string, { url, headers }: Request, name: string): boolean {
  const is_browser = headers.has('sec-fetch-site');
  return (
    cookie.startsWith(`${name_at(url, name)}=`) || (!is_browser && cookie.startsWith(`${name}=`))
  );
}

const cookies_of = (request: Request, name = COOKIE): string[] =>
  (request.headers.get('cookie') ?? '')
    .split(/; */)
    .filter((cookie) => is_own(cookie, request, name));

/** Who is signed in. A phone is known by the cookie that its session was given, and an account by nothing else. */
export function sessions(store: Store, codes = no_codes) {
  const kept = store.kept<Session>('session');
  const listeners: Array<(key: string, user_id: string) => void> = [];

  const session_of = (key: string): Session | undefined => {
    const session = kept.get(key);
    return session && session.until > Date.now() ? session : undefined;
  };
  function end(key: string): void {
    const session = kept.get(key);
    if (!session) return;
    kept.drop(key);
    for (const tell of listeners) tell(key, session.user_id);
  }
  const nameless = visitors(store, (key) => session_of(key)?.user_id);
  let end_old: (() => void) | undefined;
  const end_all_old = (): void => {
    nameless.drop_old();
    for (const [key, { until }] of kept.under('')) if (until < Date.now()) end(key);
  };
  const key_of = (request: Request): string | undefined =>
    cookies_of(request).map(key_of_cookie).find(session_of);

  /** Signs the user in at that address of the server, and gives the `Cookie` header of the session. */
  function open(user_id: string, address = '', has_code = false): string {
    end_old ??= hourly(end_all_old);
    end_old();
    const cookie = `${name_at(address)}=${randomBytes(24).toString('base64url')}`;
    kept.put(key_of_cookie(cookie), { user_id, until: Date.now() + YEAR_MS, has_code });
    return cookie;
  }

  /** `has_code`: the user's second factor was shown. */
  const may_act = (user_id: string | undefined, has_code: boolean): Signed =>
    user_id && !has_code && codes.is_asked(user_id) ? { owes_code: user_id } : { user_id };

  return {
    open,
    /** Signs in whoever asks. `has_code`: he has shown his second factor, too. */
    enter: (request: Request, user_id: string, has_code = false): string =>
      open(
        user_id,
        request.url,
        has_code ||
          cookies_of(request, SPARED).some((cookie) =>
            codes.is_spared(user_id, cookie.slice(cookie.indexOf('=') + 1)),
          ),
      ),
    key_of,
    may_act,
    signed(request: Request): Signed {
      const key = key_of(request);
      const session = key && session_of(key);
      return session
        ? may_act(session.user_id, !!session.has_code)
        : { user_id: nameless.find(request)?.user_id };
    },
    /** Who asks, whatever he may. */
    user(request: Request): string | undefined {
      const key = key_of(request);
      return key ? kept.get(key)?.user_id : nameless.find(request)?.user_id;
    },
    note_run: nameless.note,
    is_latest: nameless.is_latest,
    has_code: (key: string): boolean => !!session_of(key)?.has_code,
    note_unsigned(key: string, changes: Change[]): void {
      const session = session_of(key);
      const { unsigned = [] } = session ?? {};
      const noted = changes.slice(0, MOST_UNSIGNED - unsigned.length);
      if (session && noted.length) kept.put(key, { ...session, unsigned: [...unsigned, ...noted] });
    },
    /** Gives what was written without the code. */
    note_code(key: string): Change[] {
      const session = session_of(key);
      if (session) kept.put(key, { ...session, has_code: true, unsigned: undefined });
      return session?.unsigned ?? [];
    },
    close(request: Request): void {
      const key = key_of(request);
      if (key) end(key);
    },
    /** Of a visitor who has signed in or out before he has heard his name. */
    close_unheard(request: Request): void {
      const { session } = nameless.find(request) ?? {};
      if (session) end(session);
    },
    is_open: (key: string): boolean => !!session_of(key),
    /** Ends the user's sessions, but not the one of that key. */
    close_all(user_id: string, own?: string): void {
      for (const [key, session] of kept.under('')) {
        if (session.user_id === user_id && key !== own) end(key);
      }
    },
    on_end: (listener: (key: string, user_id: string) => void) => void listeners.push(listener),
  };
}

/** The `Set-Cookie` header that gives a phone the session, or takes its session away. */
export function set_cookie({ url }: Request, cookie: string | undefined, stays = true): string {
  const life = cookie ? (stays ? `; Max-Age=${YEAR_S}` : '') : '; Max-Age=0';
  return `${cookie ?? `${name_at(url)}=`}${own_kind(url)}${life}`;
}

/** The one that spares a phone or browser the user's code. */
export const set_spared_cookie = ({ url }: Request, token: string): string =>
  `${name_at(url, SPARED)}=${token}${own_kind(url)}; Max-Age=${A_MONTH / 1000}`;

const own_kind = (address: string): string =>
  `; Path=/; HttpOnly; SameSite=Lax${address.startsWith('https:') ? '; Secure' : ''}`;
