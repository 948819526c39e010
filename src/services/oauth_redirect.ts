import { or_throw } from '@/lib';

/**
 * The platform's own redirect page, for providers that know only one address of an app. It sends
 * the browser on to where the state of the login says.
 */
export const get_redirect_url = (): string =>
  `${or_throw().location.get_base_for_vantor()}/api/1.1/oauth_redirect`;
