import { NO_USER } from '@/constants/db';
import { or_throw } from '@/lib';
import { get_or_make } from '@/u/shared/get_or_make';
import { smush } from '@/u/shared/k_object';
import type { ClientDBShared } from './client_db_shared';
import { _uid, get_temp_db, recheck_uid, when_user_changes } from './current_uid';
import type { NoUser } from './db';
import type { ClientDBObject } from './values/ClientDBObject';

/** The databases of the running app, all of one class. */
export function open_databases<DB extends ClientDBShared>(
  Database: new (...given: ConstructorParameters<typeof ClientDBShared>) => DB,
) {
  const databases = new Map<string, DB>();

  /** The one database of an app, a version and a temporary database; the running app's by default. */
  function instance(
    appname = or_throw().appname(),
    app_version = or_throw().app_version(),
    temp_db = get_temp_db(),
  ): DB {
    return get_or_make(databases, smush(appname, app_version, temp_db), () => {
      const db = new Database(temp_db, appname, app_version, true);
      when_user_changes((uid, before) => db.change_user(uid, before));
      return db;
    });
  }

  /** One that nobody else uses. Nothing tells it of changes. */
  const new_instance = (
    appname = or_throw().appname(),
    app_version = or_throw().app_version(),
    temp_db = get_temp_db(),
  ): DB => new Database(temp_db, appname, app_version, false);

  /** Reactive: whoever reads it runs again when another user is signed in. */
  function current_user(
    appname?: string,
    app_version?: string,
    temp_db?: string,
  ): ClientDBObject | NoUser {
    recheck_uid();
    return instance(appname, app_version, temp_db).get(_uid.get() ?? NO_USER);
  }
  return { instance, new_instance, current_user };
}
