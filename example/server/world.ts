import { get_or_make } from '../../src/u/shared/get_or_make.ts';
import { definition as example } from '../app/definition.ts';
import type { Definition } from '../app/ship.ts';
import { numbered } from '../app/version_number.ts';
import { definition as elements } from '../elements/definition.ts';
import { account_pages } from './accounts/account_pages.ts';
import { accounts } from './accounts/accounts.ts';
import { device_routes, devices } from './accounts/devices.ts';
import { second_factors } from './accounts/second_factors.ts';
import { sessions } from './accounts/sessions.ts';
import { user_routes } from './accounts/user.ts';
import { web_address } from './addresses.ts';
import type { Routes } from './answer.ts';
import { app_data_routes, start_on_phone } from './authors/app_data.ts';
import { authors } from './authors/authors.ts';
import { with_current_rights } from './authors/current_rights.ts';
import { editor_routes } from './authors/editor.ts';
import { editor_ids } from './authors/editor_ids.ts';
import { editor_versions } from './authors/editor_versions.ts';
import { test_version } from './authors/test_version.ts';
import { app_versions, with_page } from './authors/versions.ts';
import { bug_routes } from './bug.ts';
import { database_routes, open_database } from './data/database.ts';
import { privacy, privacy_by_version } from './data/privacy.ts';
import { role_conditions } from './data/role_conditions.ts';
import { open_store } from './data/store.ts';
import { watched_searches } from './data/watched_searches.ts';
import { files } from './files/files.ts';
import { uploaders } from './files/uploaders.ts';
import { example_reader, first_things } from './first_things.ts';
import type { Mail } from './messages/mails.ts';
import { app_news } from './messages/news.ts';
import { outbox } from './messages/outbox.ts';
import type { Push } from './messages/pushes.ts';
import { misbehaviour } from './misbehaviour.ts';
import { look_routes } from './pages/look.ts';
import type { WebApps } from './pages/page.ts';
import { page_words } from './pages/page_words.ts';
import { with_private_settings } from './private_settings.ts';
import { open_runtime } from './runtime.ts';
import { place_routes } from './services/places.ts';
import { database_at } from './visit.ts';
import { type Appointment, appointments } from './workflows/appointments.ts';
import { call_storage } from './workflows/call_storage.ts';
import { called_workflow_routes } from './workflows/called_workflows.ts';
import { data_triggers } from './workflows/data_triggers.ts';
import { outside_call_routes } from './workflows/outside_calls.ts';
import { planned_runs } from './workflows/planned_runs.ts';
import { wire_to } from './workflows/workflow_host.ts';
import { type World as Hosts, workflow_routes } from './workflows/workflow_start.ts';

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

/** Where the server and its catalogue are. They know it once they listen. */
interface Place {
  url: string;
  catalogue_url: string;
}

/** Opens the rooms of a server, each with what it needs of the others, and gives what is behind its addresses. */
export async function open_world(options: WorldOptions, place: Place) {
  const { app = example } = options;
  const home = options.address && new URL(options.address).origin;
  const web_home = ({ _id }: Definition) => home || web_address(place.url, _id);
  const ordered = misbehaviour();
  const store = open_store(options.store);
  const versions = app_versions(store, app);
  const edited_versions = editor_versions(store, versions);
  const test = test_version(versions, edited_versions);
  const own_accounts = accounts(store);
  const factors = second_factors(store, own_accounts);
  const world = {
    store,
    accounts: own_accounts,
    second_factors: factors,
    sessions: sessions(store, {
      is_asked: (user_id) =>
        !!public_settings(versions.definition).check_2fa_page && factors.is_on(user_id),
      is_spared: factors.is_spared,
    }),
    privacy: privacy_by_version(
      privacy(versions, (...asked) => roles.meets(...asked)),
      privacy(test, (...asked) => test_roles.meets(...asked)),
    ),
    url: () => home || place.url,
  };
  if (app === example && !store.version()) {
    store.write(first_things);
    const { id, password } = example_reader;
    world.accounts.set_password(id, await world.accounts.hash_password(password));
  }
  store.on_write((written) => {
    for (const { after } of written) {
      if (after.type !== 'user' || store.is_anywhere(after.id)) continue;
      world.accounts.forget(after.id);
      factors.drop(after.id);
      world.sessions.close_all(after.id);
    }
  });
  const searches = watched_searches(world);
  const database = open_database({ ...world, searches });
  const { ask } = database;
  const storage = files({
    ...world,
    uploaders: uploaders(() => [...versions.all(), test.definition, element_types]),
  });
  const kept = call_storage({ ...world, files: storage });
  const known_devices = devices(store);
  world.sessions.on_end(known_devices.session_ends);
  const mails: Mail[] = [];
  const pushes: Push[] = [];
  /** Each is opened when a workflow first needs it: most tests have none. */
  const runtimes = new WeakMap<Definition, ReturnType<typeof open_runtime>>();
  const open = (app: Definition) =>
    get_or_make(runtimes, app, () =>
      open_runtime(
        with_private_settings(app, place.catalogue_url),
        options.services,
        wire_to(kept),
      ),
    );
  const roles = role_conditions({ store, served: versions, open, ask });
  const test_roles = role_conditions({ store, served: test, open, ask });
  const edited = {
    store,
    served: versions,
    authors: authors(store),
    versions: edited_versions,
    ids: editor_ids(store),
  };
  const news = app_news(store, searches, versions, edited, { live: roles, test: test_roles });
  const messages = outbox(store, {
    mail(mail) {
      mails.push(mail);
      options.on_mail?.(mail);
    },
    push(push) {
      pushes.push(push);
      options.on_push?.(push);
    },
  });
  const own_appointments = appointments(store);
  const definition_of = (database: string) =>
    database === 'test' ? test.definition : versions.definition;
  store.follow_writes(data_triggers({ appointments: own_appointments, served: definition_of }));
  const hosts: Hosts = {
    ...world,
    ask,
    files: storage,
    devices: known_devices,
    appointments: own_appointments,
    outbox: messages,
    web_pages(page_id) {
      const app = versions.with_page(page_id) ?? with_page(page_id, test.definition);
      return app && web_home(app);
    },
    runtime: async (last_change, database) =>
      open(
        database === 'test'
          ? test.definition
          : with_current_rights(versions.running(last_change, element_types), versions.definition),
      ),
  };
  /** Has to be done before anything is asked of the version of the app that has these data. */
  async function ready(database: string): Promise<void> {
    await roles.ready();
    if (database !== 'test') return;
    await test.ready();
    await test_roles.ready();
  }
  const backend = {
    ...hosts,
    served: definition_of,
    web_home(database: string) {
      const app = definition_of(database);
      return Object.keys(app.pages ?? {}).length ? web_home(app) : undefined;
    },
    async runtime(database: string, planned?: Appointment) {
      await ready(database);
      const newest = definition_of(database);
      if (!planned || database === 'test') return open(newest);
      return open(with_current_rights(versions.with_workflow(planned), newest));
    },
  };
  const planned = planned_runs(backend);
  const routes: Routes = {
    ...ordered.routes,
    ...app_data_routes(versions, test, home),
    ...bug_routes,
    ...database_routes(database, world),
    ...device_routes(known_devices, world.sessions),
    ...editor_routes(edited),
    ...storage.routes,
    ...account_pages({ ...world, schemes: () => schemes_of(versions.definition) }),
    ...look_routes(versions),
    ...place_routes(),
    ...user_routes(world.sessions),
    ...workflow_routes(hosts),
    ...called_workflow_routes({ ...backend, planned }),
    ...outside_call_routes(hosts),
    /** The app can't tell where the catalogue is. */
    'GET /catalogue/login': ({ url: asked }) =>
      Response.redirect(`${place.catalogue_url}/login${new URL(asked).search}`),
  };

  const apps: WebApps = {
    home,
    app(name = versions.definition._id, { href }) {
      const all = [element_types, ...versions.all()];
      if (database_at(href) === 'test') all.push(test.definition);
      // Under any other name the page shows the served app.
      return all.findLast(({ _id }) => _id === name) ?? versions.definition;
    },
    is_built_in: ({ app_version, last_change }) =>
      app_version === app.app_version &&
      [versions.shipped, element_types].some((one) => one.last_change === last_change),
    start_on_phone: ({ origin }) => start_on_phone(versions, origin),
    read_words: page_words(open, ask),
    page_name_now: versions.page_name_now,
  };

  return {
    ...world,
    author: edited.authors.open,
    mails,
    pushes,
    versions,
    ordered,
    routes,
    apps,
    news,
    ready,
    allows_frames: () => !!public_settings(versions.definition).allow_iframe,
    /** What was left to be done when the server ended last. */
    async go_on(): Promise<void> {
      if (options.store) await open(versions.definition);
      messages.send_rest();
      planned.start();
    },
    stop: planned.stop,
  };
}

/** How links begin that open the app: its own, and those of the preview app. */
function schemes_of({ _id, settings }: Definition): string[] {
  const { secure } = (settings ?? {}) as { secure?: { mobile?: { app_scheme?: string } } };
  return [`${secure?.mobile?.app_scheme || `app-${_id}`}:`, 'kestro:'];
}

interface PublicSettings {
  allow_iframe?: boolean;
  /** Where users are asked for the code of their second factor. */
  check_2fa_page?: string;
}
const public_settings = ({ settings }: Definition): PublicSettings =>
  (settings as { client_safe?: PublicSettings })?.client_safe ?? {};
