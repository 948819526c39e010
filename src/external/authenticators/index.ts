export { Authenticator } from './Authenticator';
export { NoAuth } from './NoAuth';
