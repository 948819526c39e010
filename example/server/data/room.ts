import type { Definition } from '../../app/ship.ts';
import type { Sessions } from '../accounts/sessions.ts';
import type { AppRuntime } from '../runtime/host.ts';
import { database_routes, open_database } from './database.ts';
import { type Privacy, privacy, privacy_by_version, reads_all } from './privacy.ts';
import { role_conditions } from './role_conditions.ts';
import type { Store } from './store.ts';
import { watched_searches } from './watched_searches.ts';

interface World {
  store: Store;
  sessions: Sessions;
  /** The app as phones have it, and as its authors have it at the moment: each says who sees its own things. */
  live: { definition: Definition };
  test: { definition: Definition; ready(): Promise<void> };
  open: (definition: Definition) => Promise<AppRuntime>;
}

/** The app's data, as each user may see them. */
export function data_room({ store, sessions, live, test, open }: World) {
  function data_by(rights: Privacy) {
    const searches = watched_searches({ store, privacy: rights });
    return { searches, ...open_database({ store, privacy: rights, searches }) };
  }
  // What finds out who may see things reads all of them itself.
  const { ask } = data_by(reads_all);
  const roles = {
    live: role_conditions({ store, served: live, open, ask }),
    test: role_conditions({ store, served: test, open, ask }),
  };
  const rights = privacy_by_version(
    privacy(live, roles.live.meets),
    privacy(test, roles.test.meets),
  );
  const data = data_by(rights);
  return {
    ask: data.ask,
    searches: data.searches,
    privacy: rights,
    roles,
    /** Has to be done before anybody asks for these data. */
    async ready(database: string): Promise<void> {
      await roles.live.ready();
      if (database !== 'test') return;
      await test.ready();
      await roles.test.ready();
    },
    routes: database_routes(data, { sessions, store }),
  };
}
