import { INVALID_LOGIN_CREDENTIALS } from '@/constants/auth';
import { MAX_POPUP_ZINDEX } from '@/constants/runmode';
import { resolve_constraints } from '@/core/core_datasources/utilities/core_ds_db_ops_utilities';
import type { AuthorValue } from '@/lang/contracts/values';
import { safe_require } from '@/shared/safe_require';
import { date_math } from '@/u/shared/dates';

/** The behaviour of the latest runtime version. */
export const base = {
  /** The date operators of expressions. */
  date_code: date_math,
  resolve_constraints,
  /** Looked up when called: it is part of the renderer of older web pages, which no phone loads. */
  apply_dynamic_properties_text(instance: AuthorValue): void {
    const { apply_dynamic_properties_text } = safe_require(
      './core/core_elements/legacy/responsive_v0/shared/text',
    );
    apply_dynamic_properties_text(instance);
  },
  MAX_POPUP_ZINDEX,
  fileupload_too_large: (_bytes: number): boolean => false,
  s3_get: (store: AuthorValue, path: string, appname: string): AuthorValue =>
    store.get_redirect({ path, appname }),
  NO_SUCH_USER: INVALID_LOGIN_CREDENTIALS as string,
  WRONG_PASSWORD: INVALID_LOGIN_CREDENTIALS as string,
  wrong_password_msg: 'We didn’t find an account with those login credentials',
  throw_on_failed_pwd_reset: false,
};

export type VersionBehaviour = typeof base;
