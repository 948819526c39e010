/** Names of the deployments that `client_config`'s `env` is compared with. */
export const PROD = 'prod';
export const DEV = 'dev';
export const LOCAL = 'local';
export const QA = 'qa';
