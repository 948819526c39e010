import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { networkInterfaces } from 'node:os';
import { pipeline } from 'node:stream/promises';
import { setTimeout as pause } from 'node:timers/promises';
import { get_or_make } from '../../src/u/shared/get_or_make.ts';
import { definition as example } from '../app/definition.ts';
import type { Definition } from '../app/ship.ts';
import { definition as element_types } from '../elements/definition.ts';
import { account_pages } from './accounts/account_pages.ts';
import { accounts } from './accounts/accounts.ts';
import { device_routes, devices } from './accounts/devices.ts';
import { second_factors } from './accounts/second_factors.ts';
import { sessions } from './accounts/sessions.ts';
import { user_routes } from './accounts/user.ts';
import { web_address } from './addresses.ts';
import { app_data_routes } from './authors/app_data.ts';
import { authors } from './authors/authors.ts';
import { with_current_rights } from './authors/current_rights.ts';
import { editor_routes } from './authors/editor.ts';
import { editor_ids } from './authors/editor_ids.ts';
import { editor_versions } from './authors/editor_versions.ts';
import { test_version } from './authors/test_version.ts';
import { app_versions, with_page } from './authors/versions.ts';
import { bug_routes } from './bug.ts';
import { certificate } from './certificate.ts';
import { database_routes, open_database } from './data/database.ts';
import { privacy, privacy_by_version } from './data/privacy.ts';
import { role_conditions } from './data/role_conditions.ts';
import { open_store, type Store } from './data/store.ts';
import { watched_searches } from './data/watched_searches.ts';
import { files } from './files/files.ts';
import { uploaders } from './files/uploaders.ts';
import { example_reader, first_things } from './first_things.ts';
import { type Incoming, path_of, read_request } from './incoming.ts';
import { print_log } from './log.ts';
import type { Mail } from './messages/mails.ts';
import { app_news } from './messages/news.ts';
import { outbox } from './messages/outbox.ts';
import type { Push } from './messages/pushes.ts';
import { misbehaviour, type Order } from './misbehaviour.ts';
import { look_routes } from './pages/look.ts';
import { page, type WebApps } from './pages/page.ts';
import { page_words } from './pages/page_words.ts';
import { with_private_settings } from './private_settings.ts';
import { error_reply } from './refusal.ts';
import { open_runtime } from './runtime.ts';
import { start_catalogue } from './services/catalogue.ts';
import { place_routes } from './services/places.ts';
import { database_at } from './visit.ts';
import { appointments } from './workflows/appointments.ts';
import { call_storage } from './workflows/call_storage.ts';
import { called_workflow_routes } from './workflows/called_workflows.ts';
import { data_triggers } from './workflows/data_triggers.ts';
import { outside_call_routes } from './workflows/outside_calls.ts';
import { planned_runs } from './workflows/planned_runs.ts';
import { wire_to } from './workflows/workflow_host.ts';
import { type World as Hosts, workflow_routes } from './workflows/workflow_start.ts';

/** Answers one address of the app's server. `path` is the part that a trailing `*` stands for. */
export type Handler = (request: Request, path: string) => Response | Promise<Response>;

/** Handlers by method and path ("POST /user/hi"); a path may end in `*`. */
export type Routes = Record<string, Handler>;

export interface RunningServer {
  url: string;
  /** A public service of books, for apps to call (`catalogue`). */
  catalogue_url: string;
  /** What it answers, each with its method: "POST /user/hi". */
  paths: string[];
  /** Of a server with HTTPS: what a client has to trust. */
  certificate?: string;
  /** Has the next requests to one path go wrong. */
  misbehave(order: Order): void;
  /** Makes, changes and deletes things; tells every open app. */
  write: Store['write'];
  /** Signs a user in: the `Cookie` header with which his requests come. */
  session(user_id: string): string;
  /** The `Cookie` header with which the requests of the app's author come, who may edit it. */
  author(): string;
  /** What the app has written, the oldest first. Nobody sends them. */
  mails: Mail[];
  /** Its push messages: each once for each device. */
  pushes: Push[];
  /** Lets a phone upload pictures for an hour, as workflows do. */
  upload_token(): string;
  /**
   * From now on it is the server of this app, written as `example/app` is. The data stay. Phones that
   * run another version of it hear of the new one, and may take it over the air.
   */
  serve(definition: Definition): void;
  /** Takes nothing new, and waits for a while until what it does is done. Then it closes. */
  end(): Promise<void>;
  close(): Promise<void>;
}

/** In milliseconds. Whoever ends servers gives them some time, and then kills them. */
const LONGEST_END = 9000;

/**
 * In milliseconds. Proxies keep a connection for a minute, and whoever sends over one that is just being closed
 * gets no answer.
 */
const LONGEST_IDLE = 75_000;

interface ServerOptions extends Incoming {
  port?: number;
  catalogue_port?: number;
  host?: string;
  https?: boolean;
  /** In place of the reading list. It begins without data. */
  app?: Definition;
  /** The file of the app's data, made when there is none; without it, they end with the server. */
  store?: string;
  on_mail?: (mail: Mail) => void;
  on_push?: (push: Push) => void;
  /** Modules that register outside services with the app's runtime, beside those that it has. */
  services?: string[];
  /** Told of every request, its body unread, with the reply that is about to be sent. */
  watch?: (request: Request, response: Response) => void;
}

/** Starts a server with a world of its own: nothing is shared between two of them. */
export async function startServer(options: ServerOptions = {}): Promise<RunningServer> {
  const {
    port = 0,
    host = '127.0.0.1',
    https = false,
    app = example,
    watch,
    on_mail,
    on_push,
  } = options;
  const home = options.address && new URL(options.address).origin;
  const web_home = ({ _id }: Definition) => home || web_address(url, _id);
  const ordered = misbehaviour();
  const store = open_store(options.store);
  const versions = app_versions(store, app);
  const edited_versions = editor_versions(store, versions, app);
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
    url: () => home || url,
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
  let url = '';
  let catalogue_url = '';
  /** Each is opened when a workflow first needs it: most tests have none. */
  const runtimes = new WeakMap<Definition, ReturnType<typeof open_runtime>>();
  const open = (app: Definition) =>
    get_or_make(runtimes, app, () =>
      open_runtime(with_private_settings(app, catalogue_url), options.services, wire_to(kept)),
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
      on_mail?.(mail);
    },
    push(push) {
      pushes.push(push);
      on_push?.(push);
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
    runtime: async (last_change, view_id, database) =>
      open(
        database === 'test'
          ? test.definition
          : with_current_rights(
              versions.running(last_change, view_id, element_types),
              versions.definition,
            ),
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
    async runtime(database: string) {
      await ready(database);
      return open(definition_of(database));
    },
  };
  const planned = planned_runs(backend);
  const routes: Routes = {
    ...ordered.routes,
    ...app_data_routes(versions, test),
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
      Response.redirect(`${catalogue_url}/login${new URL(asked).search}`),
  };

  const apps: WebApps = {
    home,
    app(name = versions.definition._id, { href }) {
      const all = [element_types, ...versions.all()];
      if (database_at(href) === 'test') all.push(test.definition);
      // Under any other name the page shows the served app.
      return all.findLast(({ _id }) => _id === name) ?? versions.definition;
    },
    is_built_in: (shown) => shown === app || shown === element_types,
    read_words: page_words(open, ask),
    page_name_now: versions.page_name_now,
  };

  const handle = async (incoming: IncomingMessage) => {
    const request = await read_request(incoming, options);
    const path = path_of(request.url);
    const unread = watch && request.clone();
    await ready(database_at(request.url));
    const response = await ordered.answer(path, () => answer(routes, request, path, apps));
    if (!public_settings(versions.definition).allow_iframe) keep_to_own_frames(response);
    if (unread) watch(unread, response);
    return response;
  };

  const identity = https ? await certificate(host) : undefined;
  const listen = identity ? createSecureServer.bind(null, identity) : createServer;
  const answers = new Set<Promise<void>>();
  const server = listen((incoming: IncomingMessage, outgoing: ServerResponse) => {
    const answer = handle(incoming)
      .catch(error_reply)
      .then((response) => send(response, outgoing))
      .catch(() => void outgoing.destroy())
      .finally(() => answers.delete(answer));
    answers.add(answer);
  });
  server.keepAliveTimeout = LONGEST_IDLE;
  server.on('upgrade', news.connect);
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, host, resolve);
  });

  const { port: own_port } = server.address() as AddressInfo;
  const name = host === '0.0.0.0' ? own_address() : host;
  url = `${https ? 'https' : 'http'}://${name}:${own_port}`;
  const catalogue = await start_catalogue(options.catalogue_port, host);
  catalogue_url = `http://${name}:${catalogue.port}`;

  if (options.store) await open(versions.definition);
  messages.send_rest();
  planned.start();

  async function close(): Promise<void> {
    void planned.stop();
    news.close();
    await catalogue.close();
    server.closeAllConnections();
    await new Promise((resolve) => server.close(resolve));
    store.close();
  }

  return {
    url,
    catalogue_url,
    paths: Object.keys(routes),
    mails,
    pushes,
    certificate: identity?.cert,
    misbehave: ordered.misbehave,
    write: store.write,
    session: (user_id) => world.sessions.open(user_id, url),
    author: edited.authors.open,
    upload_token: () => world.accounts.make_token({ kind: 'upload' }, 60 * 60_000),
    serve: versions.publish,
    async end() {
      server.close();
      const is_done = Promise.all([planned.stop(), ...answers]);
      await Promise.race([is_done, pause(LONGEST_END, undefined, { ref: false })]);
      await close();
    },
    close,
  };
}

/** By which phones in the same network find this machine. */
function own_address(): string {
  const known = Object.values(networkInterfaces()).flatMap((addresses) => addresses ?? []);
  return (
    known.find(({ family, internal }) => family === 'IPv4' && !internal)?.address ?? 'localhost'
  );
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

/** In a frame, another site's page could lead the hand of whoever is signed in here. */
function keep_to_own_frames({ headers }: Response): void {
  if (!headers.get('content-type')?.startsWith('text/html')) return;
  if (headers.has('content-security-policy')) return;
  headers.set('content-security-policy', "frame-ancestors 'self'");
}

async function answer(
  routes: Routes,
  request: Request,
  pathname: string,
  apps: WebApps,
): Promise<Response> {
  const key = `${request.method} ${pathname}`;
  const exact = Object.hasOwn(routes, key) ? routes[key] : undefined;
  if (exact) return exact(request, '');
  for (const [pattern, handler] of Object.entries(routes)) {
    const prefix = pattern.slice(0, -1);
    if (pattern.endsWith('*') && key.startsWith(prefix)) {
      return handler(request, key.slice(prefix.length));
    }
  }
  const shown = request.method === 'GET' && (await page(request, pathname, apps));
  if (shown) return shown;
  const message = `Nothing answers ${key}`;
  print_log('warn', message, {});
  return Response.json({ message }, { status: 404 });
}

async function send(response: Response, outgoing: ServerResponse): Promise<void> {
  outgoing.writeHead(response.status, [...response.headers].flat());
  if (response.body) await pipeline(response.body, outgoing);
  else outgoing.end();
}
