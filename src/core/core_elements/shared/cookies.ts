import { NO_USER } from '@/constants/db';
import { appquery } from '@/lang/appquery';
import { or_throw } from '@/lib';

/** Whether what other sites give may set no cookies: nobody has agreed to them yet. */
export const should_block_cookies = (): boolean =>
  !!appquery.get_public_setting('cookie_opt_in') && or_throw().current_user()?._id() === NO_USER;
