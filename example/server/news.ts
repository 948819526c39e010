import { NotificationTopic, SearchNotificationTopic } from '../../src/constants/notifier_topics.ts';
import { notices, type Subject } from './notices.ts';
import type { Store } from './store.ts';
import type { WatchedSearches } from './watched_searches.ts';

/** What phones hear of: each write, by the things and by the searches that it concerns. */
export function app_news(store: Store, searches: WatchedSearches) {
  const thing = (database: string, id: string, version?: number): Subject => ({
    subject: `${database}/${id}`,
    version: version ?? store.thing(database, id)?.version ?? 0,
  });

  const { publish, connect, close } = notices({
    [NotificationTopic]: (data = '', id = '') => thing(database_of(data), id),
    [SearchNotificationTopic]: (id = '') => searches.subject(id),
  });

  store.on_write((written) => {
    for (const { database, after } of written) publish(thing(database, after.id, after.version));
    for (const [search, ids] of searches.concerned(written)) publish(search, JSON.stringify(ids));
  });
  return { connect, close };
}

/** From the name of an app and its database: "example_live", "example_test_2718" when temporary. */
function database_of(data: string): string {
  const [, version = 'test', temporary] = /^.*_(live|test)(?:_(.+))?$/.exec(data) ?? [];
  return temporary ?? version;
}
