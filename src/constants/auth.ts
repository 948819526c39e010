import { build_config } from './build_config';

/** Codes of failed logins. Since runtime version 13 all failures share the first. */
export const INVALID_LOGIN_CREDENTIALS = 'INVALID_LOGIN_CREDENTIALS';
export const NO_SUCH_USER = 'NO_SUCH_USER';
export const WRONG_PASSWORD = 'WRONG_PASSWORD';

/** Where users of an organisation log in, when the deployment has single sign-on. */
export const WORKOS_AUTH_URL = build_config.workos_auth_url;
