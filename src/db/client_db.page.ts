import { enable_new_autorun } from '@/u/shared/async/enable_new_autorun';
import * as older from './client_db_legacy';
import * as newer from './client_db_new';

export type * from './client_db_new';

/** For web pages: the database that goes with the reactive core on which the page runs. */
const client_db = enable_new_autorun ? newer : (older as unknown as typeof newer);
globalThis.client_db = client_db;

export const {
  ClientDB,
  current_user,
  instance,
  new_instance,
  reauth,
  recheck_uid,
  server_time_offset_key,
} = client_db;
