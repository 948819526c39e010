/*
 * Runs the editor's loading, writing, id counting and change watching against a started example
 * server, with an XMLHttpRequest for Node in place of the browser's. The first two tests share one
 * server and its store in a temporary folder, and they depend on their order: changes made by the
 * first are still there in the second. The variables `server` and `cookie` are read anew when a
 * connection or request is made, so assigning them changes the server or the user from then on.
 * The last test starts a server of its own and gives each author a separate set of modules.
 */
import { lib_of } from '../../test/lib';

// Vitest runs this before the imports. Modules such as the id counter call `edit_mode_only` and
// subscribe to storage events while they load, so the globals have to exist by then.
vi.hoisted(() => {
  const entries = new Map<string, string>();
  const localStorage = {
    getItem: (key: string) => entries.get(key) ?? null,
    setItem: (key: string, value: string) => void entries.set(key, String(value)),
  };
  const addEventListener = () => {};
  const document = { cookie: '' };
  const page = { kestro_bundle_name: 'edit', localStorage, addEventListener, document };
  // `window` is the global object itself, so `window.localStorage` and plain `localStorage` reach
  // the same entries.
  Object.assign(globalThis, { window: globalThis, ...page });
});

import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import http from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { json } from 'node:stream/consumers';
import { afterAll, expect, test, vi } from 'vitest';
import { set_global_lib } from '@/lib';
import { LocationService } from '@/mobile/services/LocationService';
import { MakeKey } from '@/u/shared/async/k_async';
import { Unauthorized } from '@/u/shared/errors';
import { definition } from '../../example/app/definition.ts';
import { ship } from '../../example/app/ship.ts';
import { startServer } from '../../example/server/server.ts';
import { NodeXMLHttpRequest } from '../../test/xml_http_request.ts';
import { type Loaded, load_data_from_server } from './editor_json_load';
import { type WriteReply, write } from './editor_json_write';
import { get_next_uid, get_raw_count, set_up_uids } from './editor_uid_counter';
import { watch_version_changes } from './watch_version_changes';

const folder = await mkdtemp(join(tmpdir(), 'editor-'));
const store = join(folder, 'things.sqlite');
let server = await startServer({ store });
let cookie = server.author();

class AuthorsRequest extends NodeXMLHttpRequest {
  override open(method: string, url: string): void {
    super.open(method, url);
    // A request takes headers only once it is open, so this has to follow `super.open`.
    this.setRequestHeader('Cookie', cookie);
  }
}
vi.stubGlobal('XMLHttpRequest', AuthorsRequest);

/**
 * Takes the address from `server.url` at the moment of the call, so it has to be called again
 * after each restart. Nothing here fulfils `design_tab_is_ready`, which keeps `set_up_uids` from
 * taking over the count stored in the definition.
 */
const connect = () =>
  set_global_lib(
    Object.assign(
      lib_of({
        appname: () => 'example',
        app_version: () => 'test',
        location: new LocationService(`${server.url}/edit`),
      }),
      { design_tab_is_ready: MakeKey(null, 'never'), get_session_id: () => 'session' },
    ),
  );
connect();

afterAll(async () => {
  await server.close();
  await rm(folder, { recursive: true });
});

const load = (version: string, ...path: string[]) =>
  new Promise<Loaded>((resolve, reject) => {
    // Success is judged by `loaded`, the object around the data, so data that is null, 0 or empty
    // still resolves.
    load_data_from_server('example', version, path, (error, loaded) =>
      loaded ? resolve(loaded) : reject(error),
    );
  });

const change = (app_version: string, path: string[], data: unknown) =>
  new Promise<WriteReply>((resolve, reject) => {
    write({ appname: 'example', app_version, path, data }, (error, reply) =>
      reply ? resolve(reply) : reject(error),
    );
  });

const news = async (version: string, position: number) => {
  const { location } = (await import('@/lib')).or_throw();
  return await location.get(`server://appeditor/changes/example/${version}/${position}/session`);
};

/** What a phone gets that asks for newer data. */
async function over_the_air(): Promise<object> {
  const host = 'example.localhost';
  const asked = http.get(`${server.url}/api/1.1/mobile/user-assets`, { headers: { host } });
  const [reply] = await once(asked, 'response');
  const { jsonAsset } = (await json(reply)) as { jsonAsset: { appjson: object; plugins: object } };
  return { ...jsonAsset.appjson, plugins: jsonAsset.plugins };
}

const stored = ship(definition, true).appjson as unknown as Record<string, unknown>;

test('an author reads and edits the app, others hear of it, and phones get what is live', async () => {
  // The views come key by key, and each by its hash.
  const views = await load('test', 'mobile_views');
  expect(views).toEqual({ data: stored.mobile_views, last_change: 1 });
  expect(await load('test', '_index', 'id_to_path', 'home')).toMatchObject({
    data: 'mobile_views.home',
  });

  const heard = vi.fn();
  watch_version_changes('example', 'test', heard);
  set_up_uids('example');
  // `set_up_uids` returns before the server has answered, hence the polling.
  await expect.poll(() => get_raw_count('example')).toBe(1);
  // From a count of 1 the next numbers are 5, 6 and 7, as 2 to 4 are skipped. This id is made from
  // 5, and the stored count rises to 7 at once.
  expect(get_next_uid('example')).toBe('AAF1');

  // The reply is lost, so the request comes again. Meanwhile a colleague may have written there.
  server.misbehave({ path: '/appeditor/write', cut: true });
  const [first, second] = await Promise.all([
    change('test', ['settings', '__proto__', 'a'], 1),
    change('test', ['_id', 'b'], null),
  ]);
  expect([first.last_change, second.last_change]).toEqual([3, 3]);
  await expect.poll(() => heard.mock.lastCall?.slice(0, 2)).toEqual(['test', '3']);
  // Position 1 itself is left out. The repeated request has added nothing: each write appears
  // once, as change 2 and change 3.
  expect(await news('test', 1)).toMatchObject([
    { path: ['settings', '__proto__', 'a'], data: 1, last_change: 2 },
    { path: ['_id', 'b'], data: null, last_change: 3 },
  ]);
  // `last_change` is that of the whole version: this key was written by change 2, yet 3 is told.
  expect(await load('test', 'settings', '__proto__')).toEqual({ data: { a: 1 }, last_change: 3 });

  await change('live', ['mobile_views', 'home', '%nm'], 'Start');
  // The round trip through JSON drops undefined members, just as sending does.
  expect(await over_the_air()).toMatchObject({
    mobile_views: { home: { '%nm': 'Start' } },
    plugins: JSON.parse(JSON.stringify(ship(definition).plugins)),
  });

  await server.close();
  server = await startServer({ store });
  connect();
  expect(await load('test', 'last_change')).toEqual({ data: 3, last_change: 3 });
  expect(await load('live', 'mobile_views', 'home', '%nm')).toMatchObject({ data: 'Start' });

  // For `test` this makes two changes: 4 replaces everything from the root, then 5 puts the
  // unpublished settings back. In the opposite order the settings would be lost.
  server.serve({ ...definition, styles: {} });
  // What nobody has published stays on top.
  expect(await news('test', 3)).toMatchObject([
    { path: [], last_change: 4, action: 'overwrite' },
    { path: ['settings'], last_change: 5 },
  ]);
  expect(await load('test', '%p3')).toEqual({ data: stored['%p3'], last_change: 5 });
  // Each version counts for itself: `live` stands at 3 while `test` is at 5.
  expect(await load('live', 'styles')).toEqual({ data: {}, last_change: 3 });

  cookie = server.session('a reader');
  await expect(load('test', 'settings')).rejects.toBeInstanceOf(Unauthorized);
});

test('a server that has failed is asked again, and one that refuses is not', async () => {
  // The test before this one ended with a reader's cookie, which may not write.
  cookie = server.author();
  const body = { error_class: 'UnexpectedError', message: 'The server has failed' };
  server.misbehave({ path: '/appeditor/write', status: 500, body });
  const { last_change } = await change('test', ['settings', 'a'], 'saved');
  // Compared with the number from the reply, because the count goes on from the earlier test.
  expect(await load('test', 'settings', 'a')).toEqual({ data: 'saved', last_change });
  await expect(change('test', [], 'nowhere')).rejects.toThrow('names the whole app');
});

/** Each author has a browser of his own, and so modules of his own. */
async function open_tab(url: string) {
  // Only modules are made anew. Globals such as `localStorage` and the stubbed XMLHttpRequest stay
  // shared between the tabs. The imports below have to come after this line, and keys and location
  // are taken from them so that they belong to the same set as this tab's `EditorJSON`.
  vi.resetModules();
  const { EditorJSON } = await import('./editor_json');
  const { autotop } = await import('@/u/shared/async/autorun');
  const own_lib = await import('@/lib');
  const own_keys = await import('@/u/shared/async/k_async');
  const own_location = await import('@/mobile/services/LocationService');
  const app = { appname: () => 'example', app_version: () => 'test' };
  const undostack = {
    WRITE: 'write',
    get_write_mode: () => 'write',
    make_pending_key: () => own_keys.MakeKey(null, 'pending'),
  };
  own_lib.set_global_lib(
    Object.assign(
      lib_of({
        ...app,
        app: () => app as never,
        is_edit_mode: () => true,
        location: new own_location.LocationService(`${url}/edit`),
      }),
      {
        undostack,
        design_tab_is_ready: own_keys.MakeKey(null, 'never'),
        get_session_id: () => 'a',
      },
    ),
  );
  const root = EditorJSON('example', 'test');
  const place = (path: string) => root.by_path(path) as typeof root;
  return { place, autotop };
}

test('what one author writes another reads a few seconds later', async () => {
  const shared = await startServer();
  cookie = shared.author();
  // The tabs open one after the other: side by side, the second reset could fall between the first
  // tab's imports and mix their modules.
  const [ann, bob] = [await open_tab(shared.url), await open_tab(shared.url)];
  const title = 'mobile_views.home.%p.%t1';
  let heading = '';
  // Runs again whenever one of the two values it read changes, whether through Bob's own write or
  // through Ann's by way of the server.
  bob.autotop(() => {
    heading = `${bob.place(title).get()} of ${bob.place('mobile_views.you.%nm').get()}`;
  });
  await expect.poll(() => heading).toBe('Home of You');
  ann.place(title)._set('Start');
  bob.place('mobile_views.you.%nm')._set('Me');
  await expect.poll(() => heading).toBe('Start of Me');
  await expect.poll(() => ann.place('mobile_views.you.%nm').cache).toBe('Me');
  // `afterAll` closes only the server held in `server`, so this one is closed here.
  await shared.close();
});
