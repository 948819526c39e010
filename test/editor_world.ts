/** Editors of one app, each as in a browser tab of its own, on a server in memory. Clocks are the test's. */
import { vi } from 'vitest';
import { type Change, EditedVersion } from '../example/server/authors/edited_version.ts';
import { value_at } from '../example/server/authors/editor_places.ts';
import type { EditorNode } from '../src/lang/editor_json/node.ts';
import { get_or_make } from '../src/u/shared/get_or_make.ts';
import { lib_of } from './lib.ts';

/** As in browsers, its entries are its own properties. */
const storage: Record<string, string> = Object.create({
  // The methods lie on the prototype, so listing the keys of `storage` gives only what was stored.
  // A missing entry is null, as in browsers.
  getItem: (key: string) => storage[key] ?? null,
  setItem: (key: string, value: string) => {
    // Browsers keep only strings: 5 is read back as "5".
    storage[key] = String(value);
  },
  removeItem: (key: string) => delete storage[key],
});
const page = {
  MessagePanel() {},
  alert() {},
  kestro_bundle_name: 'edit',
  localStorage: storage,
  sessionStorage: storage,
};
// Done once, when this module loads, so all browsers that a test opens share one storage. Both
// kinds of storage are that same object.
Object.assign(globalThis, { window: globalThis, ...page });

/** 0 stands for no answer. */
interface Failure {
  statusCode: number;
}

type Notice = (notice: { message: string; version: number }) => void;

/** `delay` says how many milliseconds a way takes, there or back. */
export class MemoryServer {
  readonly appname: string;
  readonly version: EditedVersion;
  readonly asked: string[] = [];
  readonly written: {
    body: unknown;
    path_array: string[];
    intent?: object;
    changelog_data?: object;
    steps_before?: unknown;
  }[] = [];
  readonly refused: { body: unknown }[] = [];
  /**
   * Asked once for the way there and once for the way back, so by default a reply comes after 20
   * milliseconds. A test that gives changing delays can let replies overtake each other.
   */
  delay: (what: string) => number = () => 10;
  /** What becomes of a request to write: a reply may be lost, a server down, the change refused. */
  write_ends: () => 'well' | 'lost' | 'down' | 'refused' = () => 'well';
  /** Whether the editor has to load the places of a record one by one. */
  comes_by_key: () => boolean = () => false;
  fails: (what: string) => boolean = () => false;
  private readonly watchers: Notice[] = [];
  /** By the names of their requests: what was changed once isn't changed again. */
  private readonly answers = new Map<string, unknown>();

  constructor(appname: string, stored: object) {
    this.appname = appname;
    this.version = new EditedVersion(stored, { last_change: 1, last_change_date: Date.now() });
  }

  watch(callback: Notice): void {
    this.watchers.push(callback);
  }
  /** After every change that doesn't come from an editor. */
  tell(): void {
    // Read now and not when the notice arrives, so a slow notice still tells the number that was
    // current when it was sent.
    const { last_change } = this.version;
    for (const callback of this.watchers) {
      const notice = { message: String(last_change), version: Date.now() };
      setTimeout(() => callback(notice), this.delay('notice'));
    }
  }

  request(
    address: string,
    body: unknown,
    done: (failure?: Failure, reply?: unknown) => void,
    name = '',
  ): void {
    const [, what = '', ...rest] = address.slice('server://'.length).split('/');
    this.asked.push(what);
    // Turned into text at once, so the server sees the body as it was when sent, even if the
    // editor changes it on the way. The reply passes through JSON, too, so the two sides share no
    // objects.
    const sent = JSON.stringify(body ?? {});
    setTimeout(() => {
      // Decided when the request arrives, so a test can still change the outcome while it is on
      // its way.
      const end = what === 'write' ? this.write_ends() : 'well';
      // A lost reply is no failure here: the change is made, and the editor hears only status 0.
      // When the server is down or refuses, `answer` isn't called and nothing changes. The editor
      // then gets 500 or 403.
      const fails = this.fails(what) || end === 'down' || end === 'refused';
      if (end === 'refused') this.refused.push(...JSON.parse(sent).changes);
      const answer = () => this.answer(what, rest, JSON.parse(sent));
      // A request sent again under its name gets the reply that was kept, so a write that was
      // repeated after a lost reply is applied once. Failures aren't kept, and a retry after one
      // does reach `answer`.
      const reply = fails
        ? ''
        : JSON.stringify(name ? get_or_make(this.answers, name, answer) : answer());
      const failure = { statusCode: end === 'refused' ? 403 : end === 'down' ? 500 : 0 };
      setTimeout(
        () => (fails || end === 'lost' ? done(failure) : done(undefined, JSON.parse(reply))),
        this.delay(what),
      );
    }, this.delay(what));
  }

  private answer(what: string, rest: string[], body: Record<string, never>): unknown {
    const { version } = this;
    if (what === 'check_count') return { editor_id: 1, id_counter: 1 };
    if (what === 'set_count') return { id_counter: body.count };
    if (what === 'changes') return version.since(Number(rest[2]));
    if (what === 'load_multiple_paths') {
      const paths: string[][] = body.path_arrays ?? [];
      const data = paths.map((path) => {
        const value = value_at(version.stored, path);
        // Only records can come as a list of keys. Arrays, plain values and null come whole,
        // whatever `comes_by_key` says.
        const has_keys = typeof value === 'object' && value !== null && !Array.isArray(value);
        return has_keys && this.comes_by_key() ? { keys: Object.keys(value) } : { data: value };
      });
      return { last_change: version.last_change, data };
    }
    let last: Change | undefined;
    const changes = body.changes as unknown as typeof this.written;
    for (const change of changes) {
      // Changes without a path are neither applied nor written down. The reply is taken from the
      // last one applied, so a request needs at least one with a path.
      if (!change.path_array) continue;
      this.written.push(change);
      last = version.change(change.path_array, change.body, change.steps_before);
    }
    // Reaches every watcher, including the editor that made the change.
    this.tell();
    const { last_change, last_change_date } = last as Change;
    return { last_change, last_change_date, id_counter: 1 };
  }
}

export interface Editor {
  tree: typeof import('../src/lang/editor_json.ts');
  core: typeof import('../src/u/shared/async/autorun.ts');
  lib: {
    /** `mode` decides what may be written: "write", "conflicts" or nothing. */
    undostack: { mode: string; reported_error_saving: boolean };
    get_session_id(): string;
  };
  /** What is logged from now on: level, message and data. */
  log(): unknown[][];
  open(server: MemoryServer): EditorNode;
  /** As when its page is loaded anew. Gives whether the author was asked before. */
  leave(): boolean;
}

/** Modules of its own, as a browser tab has them. */
export async function open_browser(): Promise<Editor> {
  const servers = new Map<string, MemoryServer>();
  // The app opened last, which is the one that `app.appname` tells.
  let newest = '';
  const listeners = new Map<string, (event: object) => void>();
  // Set before the modules are imported, so that listeners they add while loading are caught. The
  // map keeps one listener for each event, the latest, and `leave` calls them.
  Object.assign(globalThis, { addEventListener: listeners.set.bind(listeners) });
  // Lets the imports below load fresh copies, so two browsers share no state of the editor's
  // modules. The mock works only for later imports and so has to come before them as well.
  vi.resetModules();
  vi.doMock('@/client/notifier_client', () => ({
    watch([topic, appname = '']: string[], _version: unknown, callback: Notice) {
      if (topic === 'last-change-') servers.get(appname)?.watch(callback);
    },
  }));
  const { set_global_lib } = await import('../src/lib.ts');
  const { register_logger } = await import('../src/logger.ts');
  const { MakeKey, PromiseClass } = await import('../src/u/shared/async/k_async.ts');
  const { UnexpectedError } = await import('../src/u/shared/errors.ts');
  const tree = await import('../src/lang/editor_json.ts');
  const core = await import('../src/u/shared/async/autorun.ts');

  function request(
    uri: string,
    body?: unknown,
    callback?: (error: unknown, reply?: never) => void,
    options?: { fiber_id?: string },
  ) {
    const reply = new PromiseClass<never>(undefined, uri);
    if (callback) reply.callback(callback);
    const appname = (body as { appname?: string })?.appname ?? uri.split('/')[4] ?? '';
    servers
      .get(appname)
      ?.request(
        uri,
        body,
        (failure, value) =>
          failure
            ? reply.reject(new UnexpectedError('Told to fail', { ...failure }))
            : reply.resolve(value as never),
        options?.fiber_id,
      );
    return reply;
  }
  const undostack = {
    WRITE: 'write',
    CONFLICTS_ONLY: 'conflicts',
    mode: 'write',
    reported_error_saving: false,
    // Looks at `mode` at each call. A test that sets `lib.undostack.mode` changes this same
    // object, so it takes effect at once.
    get_write_mode: () => undostack.mode,
    make_pending_key: () => MakeKey(null, 'pending'),
  };
  const app = { appname: () => newest, app_version: () => 'test' };
  const lib = Object.assign(
    lib_of({
      ...app,
      app: () => app as never,
      is_edit_mode: () => true,
      location: { post: request, get: (uri: string) => request(uri) } as never,
    }),
    {
      undostack,
      design_tab_is_ready: MakeKey(null, 'never'),
      get_session_id: () => 'session',
      current_user_rights: { permissions: { app: 'all' } },
    },
  );
  set_global_lib(lib);
  return {
    tree,
    core,
    lib,
    log() {
      const logged: unknown[][] = [];
      register_logger({ log: (...entry) => void logged.push(entry) });
      // Drops whatever came in while the logger was being registered. Later entries go into the
      // same array, so the caller keeps it and looks again.
      logged.length = 0;
      return logged;
    },
    open(of) {
      newest = of.appname;
      // Comes before the tree is made, since its requests and its watching find the server by this
      // name.
      servers.set(newest, of);
      return tree.EditorJSON(of.appname, 'test');
    },
    leave() {
      const preventDefault = vi.fn();
      listeners.get('beforeunload')?.({ preventDefault });
      // The server is still known at this point, so a request sent while the page closes can reach
      // it. Only then are the servers forgotten, and later requests go nowhere.
      listeners.get('pagehide')?.({});
      servers.clear();
      return preventDefault.mock.calls.length > 0;
    },
  };
}
