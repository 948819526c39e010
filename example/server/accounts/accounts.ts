import { hash, randomBytes, scrypt, scryptSync, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import { HOUR_MS } from '../../../src/constants/time.ts';
import type { Store } from '../data/store.ts';
import { guesses, place_of } from './guesses.ts';

export type Accounts = ReturnType<typeof accounts>;

/** As it is kept. */
export interface Password {
  salt: string;
  hash: string;
}

/** What somebody may do who shows the token. */
export interface Grant {
  kind: 'new password' | 'confirm address' | 'log in' | 'browser login' | 'upload';
  user_id?: string;
  /** The address that is confirmed, and where its user is kept. */
  email?: string;
  database?: string;
  stays?: boolean;
}

const HASH_BYTES = 32;
/** Compared with when there is no account, so that the answer takes as long. */
const NOBODYS: Password = { salt: '', hash: '00'.repeat(HASH_BYTES) };

const KNOWN_PLACES = 10;
const LINKS_AN_HOUR = 5;

/** They open an account. */
const KEYS = ['new password', 'log in', 'browser login'];

export const digest_password = promisify<string, string, number, Buffer>(scrypt);
const digest = (token: string) => hash('sha256', token);
const new_salt = (): string => randomBytes(16).toString('hex');

/** For the start of the server, when nobody waits for others. */
export function hash_at_once(password: string): Password {
  const salt = new_salt();
  return { salt, hash: scryptSync(password, salt, HASH_BYTES).toString('hex') };
}

/** Passwords, and tokens that stand for one for a while. Neither can be read from the store. */
export function accounts(store: Store) {
  const passwords = store.kept<Password>('password');
  const tokens = store.kept<Grant & { expires: number }>('token');

  /** When: by kind and address. */
  const mailed = store.kept<number[]>('mailed links');
  /** By user: the last places from which he has come in, so that strangers' guesses don't hold him up. */
  const places = store.kept<string[]>('places');

  const started = Date.now();
  mailed.drop_before(started - HOUR_MS);
  for (const [key, { expires }] of tokens.under('')) if (expires < started) tokens.drop(key);

  const guess = guesses();

  /** The user with that address, whatever its capitals. */
  function find_user(database: string, email: string): string | undefined {
    const wanted = email.trim().toLowerCase();
    return store.things(database, 'user').find(({ data }) => address_of(data) === wanted)?.id;
  }

  /** The user whom an outside service knows by this id. */
  function find_login(database: string, provider: string, id: string): string | undefined {
    const id_of = ({ authentication }: Record<string, unknown>) =>
      (authentication as Record<string, { id?: string }> | undefined)?.[provider]?.id;
    return store.things(database, 'user').find(({ data }) => data && id_of(data) === id)?.id;
  }

  /** Links in mails that let somebody in as the user lead nowhere any more. */
  function end_links(user_id: string): void {
    for (const [key, grant] of tokens.under('')) {
      if (grant.user_id === user_id && KEYS.includes(grant.kind)) tokens.drop(key);
    }
  }

  function make_token(grant: Grant, milliseconds: number): string {
    const token = randomBytes(24).toString('base64url');
    tokens.put(digest(token), { ...grant, expires: Date.now() + milliseconds });
    return token;
  }

  return {
    find_user,
    find_login,
    end_links,
    /** Has whatever somebody may guess checked in its turn, codes too. */
    guess,
    /** The user with that address, if the password is his. `from` tells where the client is. */
    async user_with(
      database: string,
      email: string,
      password: string,
      from: string,
    ): Promise<string | undefined> {
      const user_id = find_user(database, email);
      const place = digest(place_of(from));
      const known = (user_id && places.get(user_id)) || [];
      const account = `${database} ${email.trim().toLowerCase()}`;
      return guess({ account, from, is_known: known.includes(place) }, async () => {
        const { salt, hash } = (user_id && passwords.get(user_id)) || NOBODYS;
        const given = await digest_password(password, salt, HASH_BYTES);
        if (!user_id || !timingSafeEqual(given, Buffer.from(hash, 'hex'))) return undefined;
        const others = known.filter((one) => one !== place);
        places.put(user_id, [place, ...others].slice(0, KNOWN_PLACES));
        return user_id;
      });
    },
    hash_password: (password: string, from = ''): Promise<Password> =>
      guess({ from }, async () => {
        const salt = new_salt();
        const hash = await digest_password(password, salt, HASH_BYTES);
        return { salt, hash: hash.toString('hex') };
      }),
    set_password: (user_id: string, password: Password): void => passwords.put(user_id, password),
    /** Nobody comes in as a user who was deleted. */
    forget(user_id: string): void {
      passwords.drop(user_id);
      places.drop(user_id);
      end_links(user_id);
    },
    make_token,
    /**
     * For a link in a mail. Strangers, too, may have one sent: nobody gets more than a few an hour, and
     * then this gives nothing.
     */
    make_mailed_token(grant: Grant, milliseconds: number): string | undefined {
      const now = Date.now();
      const key = `${grant.kind} ${digest(grant.email?.trim().toLowerCase() ?? grant.user_id ?? '')}`;
      const last = mailed.get(key)?.filter((at) => at > now - HOUR_MS) ?? [];
      if (last.length >= LINKS_AN_HOUR) return undefined;
      mailed.put(key, [...last, now]);
      return make_token(grant, milliseconds);
    },
    /** What the token still allows. It allows most things once. */
    use_token(kind: Grant['kind'], token: string, again = false): Grant | undefined {
      const key = digest(token);
      const grant = tokens.get(key);
      if (grant?.kind !== kind) return undefined;
      if (!again) tokens.drop(key);
      return grant.expires > Date.now() ? grant : undefined;
    },
  };
}

function address_of(data: Record<string, unknown> | null): string | undefined {
  const { email } = (data?.authentication ?? {}) as { email?: { email?: unknown } };
  return typeof email?.email === 'string' ? email.email.toLowerCase() : undefined;
}
