/*
 * Tells which environment the client config names, read anew at each call; a local one counts as
 * development too, and QA is the test environment.
 */
import client_config from '@/client_config';
import { DEV, LOCAL, PROD, QA } from '@/constants/environments';

export const is_production = () => client_config.env === PROD;
export const is_development = () => client_config.env === DEV || client_config.env === LOCAL;
export const is_local = () => client_config.env === LOCAL;
export const is_test = () => client_config.env === QA;
export const is_production_not_dedicated = () => is_production() && !client_config.is_dedicated;
