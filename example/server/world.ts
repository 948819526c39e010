import { HOUR_MS } from '../../src/constants/time.ts';
import { get_or_make } from '../../src/u/shared/get_or_make.ts';
import { definition as example } from '../app/definition.ts';
import type { Definition } from '../app/ship.ts';
import { numbered } from '../app/version_number.ts';
import { definition as elements } from '../elements/definition.ts';
import { hash_at_once } from './accounts/accounts.ts';
import { accounts_room } from './accounts/room.ts';
import type { Routes } from './answer.ts';
import { authors_room } from './authors/room.ts';
import { bug_routes } from './bug.ts';
import { data_room } from './data/room.ts';
import { open_store } from './data/store.ts';
import { told_at_hand } from './files/file_addresses.ts';
import { files } from './files/files.ts';
import { uploaders } from './files/uploaders.ts';
import { example_reader, first_things } from './first_things.ts';
import type { Mail } from './messages/mails.ts';
import { app_news } from './messages/news.ts';
import type { Push } from './messages/pushes.ts';
import { messages_room } from './messages/room.ts';
import { misbehaviour } from './misbehaviour.ts';
import { pages_room } from './pages/room.ts';
import { with_private_settings } from './private_settings.ts';
import type { AppRuntime } from './runtime/host.ts';
import { open_runtime } from './runtime.ts';
import { place_routes } from './services/places.ts';
import { call_storage } from './workflows/call_storage.ts';
import { workflows_room } from './workflows/room.ts';
import { wire_to } from './workflows/workflow_host.ts';

export interface WorldOptions {
  /** In place of the reading list. It begins without data. */
  app?: Definition;
  /** The file of the app's data, made when there is none; without it, they end with the server. */
  store?: string;
  /** Where everybody finds the server, when that isn't its own address. */
  address?: string;
  on_mail?: (mail: Mail) => void;
  on_push?: (push: Push) => void;
  /** Modules that register outside services with the app's runtime, beside those that it has. */
  services?: string[];
}

/** The views of all element types, an app beside the served one. */
const element_types = numbered(elements);

/** Where the server and its catalogue are. */
interface Place {
  url: string;
  catalogue_url: string;
}

/**
 * Opens the rooms of a server, and gives what is behind its addresses. Each room gets what it needs of those that
 * are open before it. A new one comes last, and its addresses into `routes`.
 */
export function open_world(options: WorldOptions, place: Place) {
  const { app = example, address } = options;
  const home = address ? new URL(address).origin : undefined;
  const url = home ?? place.url;
  const store = open_store(options.store, url);

  const authors = authors_room({ store, app, beside: element_types, home });
  const { versions, test } = authors;

  const users = accounts_room(store, versions);
  const { accounts, sessions } = users;
  if (app === example && !store.version()) {
    store.write(first_things);
    accounts.set_password(example_reader.id, hash_at_once(example_reader.password));
  }

  const storage = wire_to(call_storage({ store, accounts, url }));
  const open = opened_once((one) =>
    open_runtime(with_private_settings(one, place.catalogue_url), options.services, storage),
  );

  const data = data_room({ store, sessions, live: versions, test, open });
  const { ask, ready, privacy } = data;

  const all_apps = () => [...versions.all(), test.definition, element_types];
  const app_files = files({ store, privacy, sessions, accounts, uploaders: uploaders(all_apps) });

  const messages = messages_room(store, options);
  const news = app_news(store, data.searches, versions, authors.editing, data.roles);

  const pages = pages_room({ versions, test, beside: element_types, url, home, open, ask });

  const workflows = workflows_room({
    store,
    url,
    open,
    newest: authors.newest,
    of_phone: authors.of_phone,
    of_plan: authors.of_plan,
    accounts,
    sessions,
    second_factors: users.second_factors,
    devices: users.devices,
    ask,
    ready,
    files: app_files,
    outbox: messages.outbox,
    web_pages: pages.web_pages,
    web_home: pages.web_home,
  });

  const ordered = misbehaviour();
  const routes: Routes = {
    ...authors.routes,
    ...users.routes,
    ...told_at_hand({ ...data.routes, ...workflows.routes }, store.with_files, url),
    ...app_files.routes,
    ...pages.routes,
    ...place_routes(),
    ...bug_routes,
    ...ordered.routes,
    /** The app can't tell where the catalogue is. */
    'GET /catalogue/login': ({ url: asked }) =>
      Response.redirect(`${place.catalogue_url}/login${new URL(asked).search}`),
  };

  return {
    store,
    versions,
    news,
    ordered,
    routes,
    apps: pages.apps,
    ready,
    mails: messages.mails,
    pushes: messages.pushes,
    author: authors.editing.authors.open,
    unpublished: authors.editing.versions.unpublished,
    session: (user_id: string): string => sessions.open(user_id, url),
    upload_token: (): string => accounts.make_token({ kind: 'upload' }, HOUR_MS),
    allows_frames: () => !!versions.definition.settings?.client_safe?.allow_iframe,
    /** What was left to be done when the server ended last. */
    async go_on(): Promise<void> {
      if (options.store) await open(versions.definition);
      messages.outbox.send_rest();
      workflows.planned.start();
    },
    stop: workflows.planned.stop,
  };
}

/** A runtime is opened when a workflow first needs it: most tests have none. */
function opened_once(open: (app: Definition) => Promise<AppRuntime>) {
  const runtimes = new WeakMap<Definition, Promise<AppRuntime>>();
  return (app: Definition) => get_or_make(runtimes, app, () => open(app));
}
