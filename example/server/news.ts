import {
  LastChangeTopic,
  NotificationTopic,
  SearchNotificationTopic,
} from '../../src/constants/notifier_topics.ts';
import { notices, type Subject } from './notices.ts';
import type { Store } from './store.ts';
import { change_of, type Versions } from './versions.ts';
import type { WatchedSearches } from './watched_searches.ts';

/**
 * What phones hear of: each write, by the things and by the searches that it concerns, and each new
 * version of the app.
 */
export function app_news(store: Store, searches: WatchedSearches, versions: Versions) {
  const thing = (database: string, id: string, version?: number): Subject => ({
    subject: `${database}/${id}`,
    version: version ?? store.thing(database, id)?.version ?? 0,
  });

  const last_change = (): Subject => {
    const { definition, published } = versions.newest();
    return { subject: `app/${definition._id}`, version: published, message: change_of(definition) };
  };

  const { publish, connect, close } = notices({
    [NotificationTopic]: (data = '', id = '') => thing(database_of(data), id),
    [SearchNotificationTopic]: (id = '') => searches.subject(id),
    [LastChangeTopic]: (app) => (versions.definition._id === app ? last_change() : undefined),
  });

  store.on_write((written) => {
    for (const { database, after } of written) publish(thing(database, after.id, after.version));
    for (const [search, ids] of searches.concerned(written)) {
      publish({ ...search, message: JSON.stringify(ids) });
    }
  });
  versions.on_publish(() => publish(last_change()));
  return { connect, close };
}

/** From the name of an app and its database: "example_live", "example_test_2718" when temporary. */
function database_of(data: string): string {
  const [, version = 'test', temporary] = /^.*_(live|test)(?:_(.+))?$/.exec(data) ?? [];
  return temporary ?? version;
}
