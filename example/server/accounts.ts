import { createHash, randomBytes, scryptSync, timingSafeEqual } from 'node:crypto';
import type { Store } from './store.ts';

export type Accounts = ReturnType<typeof accounts>;

interface Password {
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

const digest = (token: string) => createHash('sha256').update(token).digest('hex');

/** Passwords, and tokens that stand for one for a while. Neither can be read from the store. */
export function accounts(store: Store) {
  const passwords = store.kept<Password>('password');
  const tokens = store.kept<Grant & { expires: number }>('token');

  return {
    /** The user with that address, whatever its capitals. */
    find_user(database: string, email: string): string | undefined {
      const wanted = email.trim().toLowerCase();
      return store.things(database, 'user').find(({ data }) => address_of(data) === wanted)?.id;
    },
    has_password(user_id: string | undefined, password: string): boolean {
      const { salt, hash } = (user_id && passwords.get(user_id)) || NOBODYS;
      return timingSafeEqual(scryptSync(password, salt, HASH_BYTES), Buffer.from(hash, 'hex'));
    },
    set_password(user_id: string, password: string): void {
      const salt = randomBytes(16).toString('hex');
      passwords.put(user_id, {
        salt,
        hash: scryptSync(password, salt, HASH_BYTES).toString('hex'),
      });
    },
    /** Nobody comes in as a user who was deleted. */
    forget: (user_id: string): void => passwords.drop(user_id),
    make_token(grant: Grant, milliseconds: number): string {
      const token = randomBytes(24).toString('base64url');
      tokens.put(digest(token), { ...grant, expires: Date.now() + milliseconds });
      return token;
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
