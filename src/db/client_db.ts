/*
 * Passes on the newer client database, also as a global.
 */
import * as client_db from './client_db_new';

export * from './client_db_new';

globalThis.client_db = client_db;
