/** Codes of failed logins. Since runtime version 13 all failures share the first. */
export const INVALID_LOGIN_CREDENTIALS = 'INVALID_LOGIN_CREDENTIALS';
export const NO_SUCH_USER = 'NO_SUCH_USER';
export const WRONG_PASSWORD = 'WRONG_PASSWORD';
