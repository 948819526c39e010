import { appquery } from '@/lang/appquery';
import type { PublicSetting } from '@/lang/contracts/settings';

const LONGEST = 10_000;

/** Whether the password is one, and keeps to the app's policy for passwords where it has one. */
export function is_pw_valid(password: unknown): boolean {
  if (typeof password !== 'string' || !password || password.length > LONGEST) return false;
  const setting = (name: PublicSetting) => appquery.get_public_setting(name);
  if (!setting('have_pw_policy')) return true;
  const shortest = setting('pw_length');
  return (
    !(typeof shortest === 'number' && password.length < shortest) &&
    !(setting('pw_require_capital_letter') && !/[A-Z]/.test(password)) &&
    !(setting('pw_require_number') && !/[0-9]/.test(password)) &&
    !(setting('pw_require_special_char') && !/[^a-zA-Z0-9\s:]/.test(password))
  );
}
