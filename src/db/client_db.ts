import { NO_USER } from '@/constants/db';
import { or_throw } from '@/lib';
import { get_or_make } from '@/u/shared/get_or_make';
import { smush } from '@/u/shared/k_object';
import { _uid, get_temp_db, recheck_uid } from './client_db_shared';
import { DB } from './db';

export { reauth, recheck_uid } from './client_db_shared';

/** A thing of the app's database, known by its id alone: its fields are not loaded yet. */
export class Thing {
  private readonly id: string;

  constructor(id: string) {
    this.id = id;
  }

  _id(): string {
    return this.id;
  }

  is_logged_in(): boolean {
    return this.id !== NO_USER;
  }

  child(_field: string): unknown {
    return null;
  }

  flush(): void {}
}

export class ClientDB extends DB {
  private readonly things = new Map<string, Thing>();

  override get(id: string): Thing {
    return get_or_make(this.things, id, () => new Thing(id));
  }

  populate_from_storage(): void {}
}

const databases = new Map<string, ClientDB>();

/** The one database of an app, a version and a temporary database; the running app's by default. */
export function instance(
  appname = or_throw().appname(),
  app_version = or_throw().app_version(),
  temp_db = get_temp_db(),
): ClientDB {
  const key = smush(appname, app_version, temp_db);
  return get_or_make(databases, key, () => new ClientDB());
}

/** Reactive: whoever reads it runs again when another user is signed in. */
export function current_user(appname?: string, app_version?: string, temp_db?: string): Thing {
  recheck_uid();
  return instance(appname, app_version, temp_db).get(_uid.get() ?? NO_USER);
}
