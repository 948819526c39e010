export {
  get_redirect_url,
  MISSING_ACCESS_TOKEN,
  PLUGIN_OAUTH_REDIRECT,
  SERVER_OAUTH_REDIRECT,
} from '@/services/oauth_redirect';
export { Authenticator } from './Authenticator';
export { BasicAuth } from './BasicAuth';
export { BoxAuthentication } from './BoxAuthentication';
export { JWT } from './JWT';
export { NoAuth } from './NoAuth';
export { Oauth1 } from './Oauth1';
export { Oauth2 } from './Oauth2';
export { Oauth2Custom } from './Oauth2Custom';
export { Oauth2PWFlow } from './Oauth2PWFlow';
export { PrivateKey } from './PrivateKey';
export { SSLProtocol } from './SSLProtocol';
