import { hash, randomBytes, randomInt } from 'node:crypto';
import { Secret, TOTP } from 'otpauth';
import { HOUR_MS } from '../../../src/constants/time.ts';
import { A_MONTH, type Store } from '../data/store.ts';
import { Refusal } from '../refusal.ts';
import { type Accounts, digest_password } from './accounts.ts';
import { picture_of_secret } from './picture_of_secret.ts';

export type SecondFactors = ReturnType<typeof second_factors>;

/** A code that is right, until it is used: one of the authenticator's, by its time, or a one-time code. */
export type RightCode = { step: number } | { hash: string };

export interface OneTimeCodes {
  /** They share it, so that a guess is hashed once. */
  salt: string;
  hashes: string[];
}

interface Factor {
  /** Authenticators have the same. */
  secret: string;
  /** The user has shown that his authenticator knows it. */
  is_on?: true;
  /** Of the last code that was used. */
  last_step?: number;
  codes?: OneTimeCodes;
  /** Until when a phone or browser is spared the code, by the digest of its token. */
  spared?: Record<string, number>;
  /** When codes were wrong since the last right one. */
  wrong?: number[];
}

/** There are a million codes: at one each second, somebody would meet the right one within days. */
const WRONG_AN_HOUR = 20;

const CODE_LENGTH = 10;
/** None looks like another one. */
const LETTERS = 'abcdefghjkmnpqrstuvwxyz23456789';
const MOST_CODES = 50;

const digest = (token: string) => hash('sha256', token);
const hash_code = async (code: string, salt: string): Promise<string> =>
  (await digest_password(code, salt, 32)).toString('hex');
const new_code = (): string =>
  Array.from({ length: CODE_LENGTH }, () => LETTERS[randomInt(LETTERS.length)]).join('');

/** As somebody has typed it: authenticators show "123 456". */
const plain = (code: string): string => code.replace(/[\s-]/g, '').toLowerCase();

/** What users have beside their passwords. The secrets stand here alone: phones read what a user's thing holds. */
export function second_factors(store: Store, { guess }: Pick<Accounts, 'guess'>) {
  const factors = store.kept<Factor>('second factor');

  const change = (user_id: string, changes: Partial<Factor>): void => {
    const factor = factors.get(user_id);
    if (factor) factors.put(user_id, { ...factor, ...changes });
  };
  const recently_wrong = ({ wrong = [] }: Factor): number[] =>
    wrong.filter((at) => at > Date.now() - HOUR_MS);

  function find_shown(factor: Factor, code: string): RightCode | undefined {
    const authenticator = new TOTP({ secret: Secret.fromBase32(factor.secret) });
    const timestamp = Date.now();
    // The clocks may differ a little.
    const delta = authenticator.validate({ token: code, timestamp, window: 1 });
    if (delta === null) return undefined;
    const step = authenticator.counter({ timestamp }) + delta;
    return step > (factor.last_step ?? 0) ? { step } : undefined;
  }
  async function find_one_time({ codes }: Factor, code: string): Promise<RightCode | undefined> {
    if (!codes?.hashes.length || code.length !== CODE_LENGTH) return undefined;
    const hash = await hash_code(code, codes.salt);
    return codes.hashes.includes(hash) ? { hash } : undefined;
  }

  return {
    is_on: (user_id: string): boolean => !!factors.get(user_id)?.is_on,

    /**
     * Gives the picture from which an authenticator learns a new secret. It counts once a code of it has
     * been right.
     */
    begin(user_id: string, issuer: string, label: string): string {
      const secret = new Secret({ size: 20 });
      factors.put(user_id, { secret: secret.base32 });
      // Authenticators read what stands before a colon as the issuer.
      const named = { issuer: issuer.replaceAll(':', ' '), label: label.replaceAll(':', ' ') };
      return picture_of_secret(new TOTP({ ...named, secret }).toString(), secret.base32);
    },

    /**
     * Whether the code is right. Guesses wait for their turn, as those of passwords do. Nobody guesses a
     * one-time code, so it helps a user whom somebody else keeps out by wrong ones.
     */
    check: (user_id: string, typed: string, from: string): Promise<RightCode | undefined> =>
      guess({ account: `code of ${user_id}`, from }, async () => {
        const factor = factors.get(user_id);
        if (!factor) return undefined;
        const code = plain(typed);
        const wrong = recently_wrong(factor);
        const is_open = wrong.length < WRONG_AN_HOUR;
        const right = (is_open && find_shown(factor, code)) || (await find_one_time(factor, code));
        if (!right && !is_open) {
          const words = 'There were too many wrong codes. Please try again in an hour.';
          throw new Refusal(429, 'ClientError', 'Too many wrong codes', words);
        }
        if (!right) change(user_id, { wrong: [...wrong, Date.now()] });
        return right;
      }),

    /** Tells whether nobody has used it meanwhile. */
    use(user_id: string, code: RightCode): boolean {
      const { last_step = 0, codes = { salt: '', hashes: [] } } = factors.get(user_id) ?? {};
      if ('step' in code) {
        if (code.step <= last_step) return false;
        change(user_id, { last_step: code.step, wrong: [] });
        return true;
      }
      const hashes = codes.hashes.filter((hash) => hash !== code.hash);
      change(user_id, { codes: { ...codes, hashes } });
      return hashes.length < codes.hashes.length;
    },

    turn_on: (user_id: string): void => change(user_id, { is_on: true }),
    /** Also for a user who was deleted. */
    drop: factors.drop,

    /** The codes, which only their user sees, and what is kept of them. */
    async one_time_codes(count: number): Promise<{ codes: string[]; kept: OneTimeCodes }> {
      const salt = randomBytes(16).toString('hex');
      const length = Math.min(Math.max(Math.floor(count) || 1, 1), MOST_CODES);
      const codes = Array.from({ length }, new_code);
      const hashes: string[] = [];
      for (const code of codes) hashes.push(await hash_code(code, salt));
      return {
        codes: codes.map((code) => code.replace(/.{5}(?=.)/g, '$&-')),
        kept: { salt, hashes },
      };
    },
    /** In place of those from before. */
    keep_codes: (user_id: string, codes: OneTimeCodes): void => change(user_id, { codes }),

    /** Spares whoever has the token the code, for a month. */
    spare(user_id: string): string {
      const token = randomBytes(24).toString('base64url');
      const spared = Object.entries(factors.get(user_id)?.spared ?? {});
      const open = spared.filter(([, until]) => until > Date.now());
      const until = Date.now() + A_MONTH;
      change(user_id, { spared: { ...Object.fromEntries(open), [digest(token)]: until } });
      return token;
    },
    is_spared: (user_id: string, token: string): boolean =>
      (factors.get(user_id)?.spared?.[digest(token)] ?? 0) > Date.now(),

    /** What the user may know, as his `authentication` holds it. */
    told(user_id: string) {
      const { is_on, codes } = factors.get(user_id) ?? {};
      return {
        ...(is_on && { uses_2fa: 'true' }),
        ...(is_on && codes?.hashes.length && { has_codes: 'true' }),
      };
    },
  };
}
