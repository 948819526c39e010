import type { PublicSetting } from '@/lang/contracts/settings';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { run_cache_1_param } from '@/u/shared/cached';

type App = { get_public_setting(name: PublicSetting): AuthorValue };

const read = run_cache_1_param('token_setting', function (this: App, name: PublicSetting) {
  return this.get_public_setting(name);
});

/** Every colour that is drawn may ask for a token, so the app's palette is read only once. */
export const token_setting = (name: PublicSetting): AuthorValue =>
  read.call(or_throw().app(), name);
