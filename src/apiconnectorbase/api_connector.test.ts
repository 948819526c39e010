/*
 * Tests the API connector from the definitions to the value that a text shows. The definitions are
 * split into a public and a private half, as in an app's settings, and a local server answers the
 * calls. `show` opens a view with both halves and collects what its text evaluates to; the last
 * test asks the connector directly and needs no reply from an API.
 */
import { afterAll, beforeEach, expect, test, vi } from 'vitest';

// Hoisted above the imports, so that modules which look for `window` while they load find it.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));

import '@/mobile/prelude';
import { StreamFormat, TEXT_STREAM_KTYPE } from '@/constants/streams';
import type { ApiDefinition } from '@/lang/contracts/api_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import { LocationService } from '@/mobile/services/LocationService';
import { get_plugin } from '@/services/shared/plugin_getter';
import { initialize } from '@/services/shared/plugin_loader_init';
import { Watcher } from '@/u/shared/async/autorun';
import { value } from '../../example/app/stored_forms.ts';
import { startServer } from '../../example/server/server.ts';
import { open_view } from '../../test/world.ts';
import { NodeXMLHttpRequest } from '../../test/xml_http_request.ts';

// Node has no XMLHttpRequest of its own.
vi.stubGlobal('XMLHttpRequest', NodeXMLHttpRequest);
/**
 * Awaited at the top of the module, because the addresses in `secrets` are built from the server's
 * own.
 */
const server = await startServer();
afterAll(() => server.close());
initialize();

/** What a phone may know of the APIs. */
const apis: Record<string, ApiDefinition> = {
  books: {
    human: 'Catalogue',
    auth: 'private_key_header',
    shared_headers: { app: { key: 'App', value: 'shelf' } },
    calls: {
      find: {
        name: 'Find',
        method: 'get',
        initialized: true,
        url_private: true,
        url_params: { number: { key: 'number' } },
        params: { answer: { key: 'answer', optional: true } },
        types: {
          'books.find': {
            caption: 'Book',
            fields: {
              _api_title: { caption: 'title', ret_ktype: 'text' },
              _api_pages: { caption: 'pages', ret_ktype: 'number' },
            },
          },
        },
      },
      about: {
        name: 'About',
        method: 'get',
        no_types: true,
        data_type: 'stream',
        rank: 5,
        url_private: true,
        url_params: { number: { key: 'number' } },
      },
      words: {
        name: 'Words',
        method: 'get',
        initialized: true,
        data_type: 'stream',
        wrap_error: true,
        url_private: true,
        url_params: { number: { key: 'number' } },
        headers: { accept: { key: 'accept', value: StreamFormat.Events, private: true } },
        types: {
          'books.words': {
            format: StreamFormat.Events,
            fields: {
              default_stream: { caption: 'text', ret_ktype: TEXT_STREAM_KTYPE },
              count: { caption: 'words', ret_ktype: 'number' },
              _error_status_code: { caption: 'status', ret_ktype: 'number' },
            },
            handlers: [
              {
                cond: { '==': [{ var: 'event' }, 'end'] },
                ops: [{ type: 'assign', field: 'count', path: ['parsed', 'words'] }],
              },
            ],
          },
        },
      },
      cover: {
        name: 'Cover',
        method: 'get',
        no_types: true,
        data_type: 'image',
        url_private: true,
      },
      record: {
        name: 'Record',
        method: 'get',
        initialized: true,
        data_type: 'XML',
        url_private: true,
        types: {
          'books.record': {
            caption: 'Record',
            fields: { title: { caption: 'title', ret_ktype: 'text', path: ['book', 'title'] } },
          },
        },
      },
      unfinished: { name: 'Unfinished', types: { lost: {} } },
      order: { name: 'Order', method: 'post', publish_as: 'action', initialized: true },
    },
  },
  people: { human: 'People', auth: 'oauth2_user', id_path: 'user.id', appid: 'shelf' },
};
/** The rest of the same, at the same places. */
const at = (path: string) => `${server.catalogue_url}/books/[number]${path}`;
/**
 * Merged with `apis` path by path: `books.calls.find` has its parameters there and its `url` here.
 * The `[number]` in an address is filled from `url_params`, so 978-08 asks for `/books/978-08`.
 * `order` and `unfinished` have no address, as no test sends them.
 */
const secrets = {
  books: {
    private_key: 'the live key',
    calls: {
      find: { url: at('') },
      about: { url: at('/summary?pause=30') },
      words: { url: at('/summary?pause=30') },
      cover: { url: `${server.url}/covers/Novel/Emma/Jane%20Austen.svg` },
      record: { url: `${server.url}/outside` },
    },
  },
  people: { appsecret: 'the app’s own' },
};

/**
 * Binds a text to the data of one call, with the operators applied to the reply in turn. The array
 * is returned at once and filled later, one entry for each value reported, so tests have to poll
 * it. Exactly `['Emma']` thus also says that no other value came before.
 */
function show(call: string, properties: object, ...operators: string[]) {
  const provider = `apiconnector2.books.${call}`;
  const messages = operators.map((name) => ({ name }));
  const text = value('GetDataFromAPI', { provider, ...properties }, ...messages);
  const page = open_view(
    { text: { type: 'Text', properties: { text } } },
    {
      app: {
        settings: {
          client_safe: {
            kestro_version: 30,
            plugins: { apiconnector2: true },
            apiconnector2_apis: apis,
          },
          secure: { apiconnector2_apis: secrets },
        },
      },
      serve: server.serve,
      lib: {
        location: new LocationService(server.url),
        appname: () => 'test-app',
        app_version: () => 'test',
        current_timezone: () => 'UTC',
        current_user: () => or_throw().db_instance().get('no_user'),
        kestro_version: () => 30,
      },
    },
  );
  const shown: AuthorValue[] = [];
  Watcher(() => evaluate_property(page.children[0], 'text')).on_value((one) => shown.push(one));
  return shown;
}
// There is no call `none`: this is done for the view, which brings an app with these definitions.
// The last test opens no view itself and relies on it.
beforeEach(() => void show('none', {}));
const connector = () => get_plugin('apiconnector2') as AuthorValue;

test('an app calls what its author has defined', async () => {
  // A parameter's name is its group and its key, so `number` in `url_params` is given as
  // `url_params_number`. Fields go by their keys in `types`, not by their captions.
  const title = show('find', { url_params_number: '978-08' }, '_api_title');
  await expect.poll(() => title).toEqual(['Emma']);
  const pages = show('find', { url_params_number: '978-08' }, '_api_pages');
  await expect.poll(() => pages).toEqual([474]);
});

test('a picture is kept by the app’s server, and XML has fields', async () => {
  const cover = show('cover', {});
  await expect.poll(() => cover).toEqual([expect.stringMatching(/storage.*Austen.svg$/)]);
  // First the address that the view has shown, then the one in the definition. Equal contents
  // prove that the kept copy is whole.
  const [kept, original] = [cover[0], secrets.books.calls.cover.url].map(async (address) =>
    (await fetch(address)).text(),
  );
  expect(await kept).toBe(await original);

  // Has to come before `show`, which starts the request: `record` calls this path. The field's
  // `path`, `book` and then `title`, leads to the text in the element.
  server.misbehave({ path: '/outside', body: '<book id="1"><title>Emma</title></book>' });
  const title = show('record', {}, 'title');
  await expect.poll(() => title).toEqual(['Emma']);
});

test('replies may stream, as a text or with fields; a refusal may be data', async () => {
  const about = show('about', { url_params_number: '978-08' }, 'text_so_far');
  // The text grows as it arrives, so only its latest state is compared, up to the closing full
  // stop. The `s` flag lets the pattern run across line breaks.
  await expect.poll(() => about.at(-1)).toMatch(/by Jane Austen.*\.$/s);
  // More than one state shows that the text came in pieces.
  expect(about.length).toBeGreaterThan(1);
  const count = show('words', { url_params_number: '978-08' }, 'count');
  // The handler sets `count` at the event `end`. Both calls have the same address, so the count
  // must equal the words of the text above, which therefore has to be complete by now.
  await expect.poll(() => count).toEqual([about.at(-1).match(/\S+/g).length]);
  // No book has this number. As `words` has `wrap_error`, the 404 arrives as a field and the call
  // doesn't fail.
  const status = show('words', { url_params_number: 'none' }, '_error_status_code');
  await expect.poll(() => status).toEqual([404]);
});

test('what the connector offers follows from the definitions', () => {
  const service = connector();
  // `about` is defined second but has a rank, and comes last. `unfinished` is neither initialized
  // nor marked `no_types`, and is left out; `order` is an action.
  expect(service.get_public_calls()).toEqual(
    ['find', 'words', 'cover', 'record', 'about'].map((name) => `books.${name}`),
  );
  expect(service.get_action_calls()).toEqual(['books.order']);
  // `lost` is missing because its call isn't initialized, while `about` and `cover` have no types
  // to offer. The text stream needs no definition.
  expect(service.get_public_ktypes()).toEqual([
    ...['books.find', 'books.words', 'books.record', 'text_stream'],
  ]);
  expect(service.get_oauth_providers()).toEqual([
    { id: 'apiconnector2-people', display: 'API - People' },
  ]);
  expect(or_throw().app().get_oauth_providers()).toEqual(service.get_oauth_providers_simple());
  expect(ktypes.get('api.apiconnector2.people_oauth_profile').display()).toBe('Profile People');
  // An optional parameter is listed like any other. The shared header `app` is not a parameter of
  // the call.
  expect(Object.keys(service.get_call('books.find').parameters)).toEqual([
    ...['url_params_number', 'params_answer'],
  ]);
  // The same missing call throws when it is asked for as a call, but gives null when asked for as
  // an action.
  expect(() => service.get_call('books.gone')).toThrow('missing call');
  expect(service.get_action('apiconnector2-books.gone')).toBe(null);
  expect(service.get_authenticator('people').id()).toBe('apiconnector2-people');
});
