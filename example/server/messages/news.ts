/*
 * Turns changes in the store, the app's versions and the editor into messages for whoever is
 * connected. The table given to notices maps a topic to its subject with the present version, and
 * the listeners below publish under the same subject names when something changes. Both sides
 * build subjects with the same small helpers, since a message under a differently spelled name
 * would reach nobody. Changed privacy roles are the widest case: they concern all users of a
 * database at once.
 */
import { NO_USER } from '../../../src/constants/db.ts';
import {
  EditorUidTopic,
  LastChangeTopic,
  NotificationTopic,
  RightsTopic,
  SearchNotificationTopic,
} from '../../../src/constants/notifier_topics.ts';
import type { Definition } from '../../app/ship.ts';
import { records_in } from '../../app/stored_forms.ts';
import type { EditorIds } from '../authors/editor_ids.ts';
import type { Path } from '../authors/editor_places.ts';
import type { EditorVersions } from '../authors/editor_versions.ts';
import { change_of, type Versions } from '../authors/versions.ts';
import type { role_conditions } from '../data/role_conditions.ts';
import type { Store } from '../data/store.ts';
import type { WatchedSearches } from '../data/watched_searches.ts';
import { notices, type Subject } from './notices.ts';

type Roles = ReturnType<typeof role_conditions>;

interface Edited {
  versions: EditorVersions;
  ids: EditorIds;
}

/**
 * What phones hear of: each write, by the things and by the searches that it concerns, and each new
 * version of the app. Editors hear of each other's changes, and of the ids that are taken.
 */
export function app_news(
  store: Store,
  searches: WatchedSearches,
  versions: Versions,
  edited: Edited,
  roles: { live: Roles; test: Roles },
) {
  const roles_of = (database: string) => (database === 'test' ? roles.test : roles.live);
  // Visitors without a login share the subject of NO_USER, while the roles know them as undefined.
  const rights = (database: string, user_id = NO_USER): Subject => ({
    subject: `rights/${database}/${user_id}`,
    version: roles_of(database).changed_at(database, user_id === NO_USER ? undefined : user_id),
  });
  // A write brings its version along; only a new subscription has to ask the store.
  const thing = (database: string, id: string, version?: number): Subject => ({
    subject: `${database}/${id}`,
    version: version ?? store.version_of(database, id),
  });

  const last_change = (): Subject => {
    const { definition, published } = versions.newest();
    return { subject: `app/${definition._id}`, version: published, message: change_of(definition) };
  };

  /** Nothing until somebody edits the app: then no phone runs this version. */
  const last_edit = (): Subject | undefined => {
    // Empty as long as the test version has no edits, and last_edit is then undefined.
    const newest = edited.versions.newest('test');
    return (
      newest && {
        subject: `edits/${versions.definition._id}`,
        version: newest.last_change_date,
        message: String(newest.last_change),
      }
    );
  };

  // The count is version and message in one.
  const last_id = (app: string): Subject => {
    const count = edited.ids.count(app);
    return { subject: `ids/${app}`, version: count, message: String(count) };
  };

  const { publish, subjects, connect, close } = notices({
    [NotificationTopic]: (data = '', id = '') => thing(database_of(data), id),
    [RightsTopic]: (data = '', user_id) => rights(database_of(data), user_id),
    [SearchNotificationTopic]: (id = '') => searches.subject(id),
    [LastChangeTopic](app, version) {
      if (versions.definition._id !== app) return undefined;
      // Whoever follows the test version hears of edits, or of published versions while there are
      // no edits.
      return (version === 'test' && last_edit()) || last_change();
    },
    [EditorUidTopic]: (app = '') => last_id(app),
  });

  store.on_write((written) => {
    // The thing's own subject goes out first, then the searches with the ids that concern them.
    for (const { database, after } of written) publish(thing(database, after.id, after.version));
    for (const [search, ids] of searches.concerned(written)) {
      publish({ ...search, message: JSON.stringify(ids) });
    }
  });
  for (const one of [roles.live, roles.test]) {
    // Each set of roles checks just the writes to databases that roles_of assigns to it, or a
    // write to test data would count for the live rights too.
    store.on_write((written) =>
      one.check(written.filter(({ database }) => roles_of(database) === one)),
    );
    one.on_change((database, user_id) => publish(rights(database, user_id)));
  }
  store.on_arrival((arrival) => {
    for (const search of searches.concerned_by(arrival)) publish(search);
  });
  /** A page may stay open for days before its visitor takes the new version. */
  function change_roles(database: keyof typeof roles): void {
    // This has to come before the loop, where rights() reads the versions that it changes.
    roles[database].change_for_all();
    const start = `rights/${database}/`;
    for (const subject of subjects()) {
      // What follows the prefix is the user's id: "rights/live/u1" gives "u1".
      if (subject.startsWith(start)) publish(rights(database, subject.slice(start.length)));
    }
  }
  // Kept as text to compare with the next published version: when the roles are the same, nobody's
  // rights are announced again.
  let known_roles = roles_text(versions.definition);
  versions.on_publish(({ definition }) => {
    publish(last_change());
    const text = roles_text(definition);
    if (text === known_roles) return;
    known_roles = text;
    change_roles('live');
  });
  edited.versions.on_change((name, places) => {
    const subject = last_edit();
    if (subject) publish(subject);
    // A path that stops early counts as well: ["user_types"] replaces the whole table and so its
    // roles, whereas a path to another part of a user type changes none.
    if (name === 'test' && places.some(may_change_roles)) change_roles('test');
  });
  edited.ids.on_raise((app) => publish(last_id(app)));
  return { connect, close };
}

/**
 * Only each type's privacy role goes in, so that other changes to user types leave the text as it
 * is.
 */
const roles_text = ({ user_types }: Definition): string =>
  JSON.stringify(records_in(user_types).map(([type, { privacy_role }]) => [type, privacy_role]));

/** The path of an edit leads to privacy roles, or to what holds them. */
const may_change_roles = ([table = 'user_types', _type, part = 'privacy_role']: Path) =>
  table === 'user_types' && part === 'privacy_role';

/** From the name of an app and its database: "example_live", "example_test_2718" when temporary. */
function database_of(data: string): string {
  // "example_live" gives "live" and "example_test_2718" gives "2718". A name that doesn't fit the
  // pattern gives "test".
  const [, version = 'test', temporary] = /^.*_(live|test)(?:_(.+))?$/.exec(data) ?? [];
  return temporary ?? version;
}
