import { build_config } from './build_config';

/** Host of the platform's own app, and the same under the platform's former top-level domain. */
export const VANTOR_HOSTNAME = build_config.PROD_DOMAINS.main;
export const OLD_VANTOR_HOSTNAME = build_config.PROD_DOMAINS.old;
export const VANTOR_ORIGIN = `https://${VANTOR_HOSTNAME}`;
/** Host of a developer's own installation. */
export const LOCAL_HOSTNAME = `local.${OLD_VANTOR_HOSTNAME}`;
export const BLOG_URL = `${VANTOR_ORIGIN}/blog/`;
