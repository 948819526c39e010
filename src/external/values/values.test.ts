/*
 * Runs types made from API definitions against a small made-up shop service. The first tests
 * extract a raw reply, make an instance of it and read its fields through messages. The later ones
 * follow authors by id through reactive watchers, while `Fetch` parks each request in `asked`
 * until the test answers it. `beforeAll` must fill `values` before a type is looked up, and
 * `beforeEach` opens a new world with an empty `asked`.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';

// Vitest runs hoisted code before the imports, so modules that want `window` while they load find
// it.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));

import { StaticObject } from '@/db/values/StaticObject';
import type { KtypePlugin } from '@/lang/contracts/ktype';
import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import { get_hardcoded_plugin, register_plugin } from '@/services/shared/plugin_registry';
import { Watcher } from '@/u/shared/async/autorun';
import { PromiseClass } from '@/u/shared/async/k_async';
import { NotReadyError, UnexpectedError } from '@/u/shared/errors';
import { open_world } from '../../../test/world.ts';
import { APIValue, Call, NoAuth, Service } from '..';
import { get_ktypes_from_call } from './get_ktypes_from_call';

/**
 * `Shop` holds this same object, so the types that `beforeAll` adds to it later are seen by the
 * service as well.
 */
const values: Record<string, KtypePlugin> = {};

/** The ids for which whole records were asked, each with what answers the question. */
let asked: Array<[id: string, answer: (record?: AuthorValue, error?: unknown) => void]> = [];

class Fetch extends Call {
  ktype_id = 'api.shop.author';
  override execute_async(id: string) {
    const reply = new PromiseClass<AuthorValue>(undefined, `fetching ${id}`);
    // The test settles the promise by calling this function, with an error as second argument to
    // make it fail.
    asked.push([id, (record, error) => (error ? reply.reject(error) : reply.resolve(record))]);
    return reply.then((record) => {
      const extracted = this.extract_data(record, {}, { statusCode: 200, body: '' }, {});
      // Announces the record before the promise resolves, the same way in which a list announces
      // its items in the test of partial data below.
      this.notify_value(extracted);
      return extracted;
    });
  }
}
class Shop extends Service {
  override authenticator = new NoAuth();
  override calls = { fetch: Fetch };
  override values = values;
}
register_plugin('shop', { cls: Shop });
const shop = get_hardcoded_plugin('shop') as Shop;

/**
 * `open_world` gets a function that reads this, so a test can change the version halfway.
 */
let version = 30;
beforeAll(() => {
  get_ktypes_from_call(
    '',
    {
      calls: {
        find: {
          types: {
            book: {
              caption: 'Book',
              fields: {
                _api_title: { ret_value: 'text' },
                _api_pages: { ret_ktype: 'number', caption: 'length' },
                left_out: { ret_ktype: '_ignore' },
                printed: { ret_ktype: 'date_unix', path: ['dates', 'printed'] },
                sold: { ret_ktype: 'date' },
                writer: { ret_ktype: 'api.shop.writer' },
                others: { ret_ktype: 'list.api.shop.writer' },
              },
            },
            writer: { caption: 'Writer', fields: { name: { ret_ktype: 'text' } } },
          },
        },
      },
    },
    values,
    '_api_',
  );
  values.author = new APIValue({
    human: 'Author',
    uid_field: 'id',
    build_call_from_uid: (id) => ({ name: 'fetch', prev: id }),
    fields: { id: {}, name: {}, born: { ret_ktype: 'number' } },
  });
});
beforeEach(() => {
  version = 30;
  asked = [];
  open_world({ lib: { kestro_version: () => version, appname: () => 'test-app' } });
});

/**
 * `printed` is declared as `date_unix` and `sold` as `date`, yet both are in seconds here; `sold`
 * has nine digits and is recognised by that. `writer.born` isn't among the fields of the writer
 * type.
 */
const emma = {
  title: 'Emma',
  pages: 474,
  dates: { printed: 1000 },
  sold: 999999999,
  writer: { name: 'Jane', born: 1775 },
  others: [{ name: 'Ann' }],
  body: 'Emma W',
};
const book = () => ktypes.get('api.shop.book');

test('a reply becomes a record of typed fields, and records within it records of their own types', () => {
  const { plugin } = book();
  const made = plugin.convert_to_kestro_instance?.(plugin.extract?.(emma));
  expect(made).toBeInstanceOf(StaticObject);
  const read = (name: string, value = made) => book().get_message(name).evaluate(value);
  // The definition's names carry the prefix `_api_` while the reply says plain `title` and
  // `pages`. `printed` is found by its path, at `dates.printed`.
  expect(
    ['_api_title', '_api_pages', 'printed', 'sold', 'body_raw_text'].map((one) => read(one)),
  ).toEqual(['Emma', 474, new Date(1_000_000), new Date(999_999_999_000), '"Emma W"']);
  const name = ktypes.get('api.shop.writer').get_message('name');
  expect(name.evaluate(read('writer'))).toBe('Jane');
  expect(
    read('others')
      .all()
      .map((one: AuthorValue) => name.evaluate(one)),
  ).toEqual(['Ann']);
  expect(plugin.get_message_names()).not.toContain('left_out');
});

test.each([
  ['one item that the service does not put in a list', { name: 'Ann' }, ['Ann']],
  ['an element of XML that holds nothing', '', []],
])('a list holds %s', (_, others, expected) => {
  const { plugin } = book();
  const made = plugin.convert_to_kestro_instance?.(plugin.extract?.({ ...emma, others }));
  const list = book().get_message('others').evaluate(made);
  const name = ktypes.get('api.shop.writer').get_message('name');
  expect(list.all().map((one: AuthorValue) => name.evaluate(one))).toEqual(expected);
});

test('records with the same fields are equal; one made of nothing is empty', () => {
  const make = (raw: AuthorValue) => {
    const { plugin } = book();
    return plugin.convert_to_kestro_instance?.(plugin.extract?.(raw));
  };
  // `one` and `same` are built by separate calls, so their equality can't come from being the same
  // object.
  const [one, same, other] = [make(emma), make({ ...emma }), make({ title: 'Evelina' })];
  expect([book().equals(one, same), book().equals(one, other)]).toEqual([true, false]);
  const is = (name: string, value: AuthorValue, arg?: AuthorValue) =>
    book().get_message(name).evaluate(value, arg);
  expect(is('is_contained_by_list', one, [other, same])).toBe(true);
  expect(is('is_not_contained_by_list', one, [other])).toBe(true);
  expect([is('kestro_is_empty', one), is('kestro_is_empty', make(null))]).toEqual([false, true]);
  // The same empty record counts as not empty under version 23, while under version 30 it is
  // empty.
  version = 23;
  expect(is('kestro_is_empty', make(null))).toBe(false);
});

test('a type that the app has lost is told to its owner', () => {
  const book_of = (ret_ktype: string) => {
    const made: Record<string, KtypePlugin> = {};
    const types = { lost: { caption: 'Lost', fields: { page: { ret_ktype } } } };
    get_ktypes_from_call('', { calls: { one: { types } } }, made);
    return made.lost as KtypePlugin;
  };
  // The definition itself is accepted; the unknown type of `page` comes to light when a reply is
  // extracted.
  const extract = () => book_of('api.shop.nothing').extract?.({ page: {} });
  expect(extract).toThrow('Issue with call');
});

test('the data of a backend workflow’s request has the fields that an example of it had', () => {
  const types = { ev: { caption: 'Order', fields: { _wf_title: { ret_value: 'text' } } } };
  // The definition arrives as JSON text in `data_type`, and the event's id becomes the last part
  // of the type's name, `api_wf_data.ev`.
  const properties = {
    wf_name: 'order',
    parameter_def: 'auto',
    data_type: JSON.stringify({ types }),
  };
  const event = { id: 'ev', type: 'APIEvent', properties };
  open_world({ app: { api: { ev: event } }, lib: { kestro_version: () => 30 } });
  const type = ktypes.get('api_wf_data.ev');
  expect([type.display(), type.plugin.extract?.({ title: 'Emma' })._wf_title]).toEqual([
    'Order',
    'Emma',
  ]);
});

// Records that the app knows by their ids.

const author = () => ktypes.get('api.shop.author');
/**
 * Collects the values that a watcher gives for one field of one record. Reading an absent record
 * starts its fetch, so calling this may add to `asked`.
 */
function follow(id: string, field: string) {
  const seen: unknown[] = [];
  Watcher(() => {
    try {
      return author().get_message(field).evaluate(id);
    } catch (error) {
      // The not-ready signal must reach the watcher, which then waits and runs again. Other errors
      // are turned into their message, so that they show up among the values seen.
      if (error instanceof NotReadyError) throw error;
      return (error as Error).message;
    }
  }).on_value((value) => seen.push(value));
  return seen;
}
const ids = () => asked.map(([id]) => id);

test('a field of a record is fetched once for all, unless a list has brought it', async () => {
  // Marked as partial, this call announces records that may lack fields, as a list does.
  const listed = Object.assign(new Fetch(shop), { partial: true });
  listed.notify_value([{ id: 7, name: 'Jane' }]);
  // The list brought `id` and `name`, so both are read without a request.
  expect([follow('7', 'id'), follow('7', 'name'), ids()]).toEqual([['7'], ['Jane'], []]);
  const [born, again] = [follow('7', 'born'), follow('7', 'born')];
  // `born` wasn't in the list. Two watchers want it, yet one request goes out.
  expect(ids()).toEqual(['7']);
  asked[0]?.[1]({ id: 7, name: 'Jane', born: 1775 });
  await expect.poll(() => [born, again]).toEqual([[1775], [1775]]);
  // Repeating known fields leaves the complete record alone; it is the server action on the next
  // line that makes the watched record be fetched a second time.
  listed.notify_value({ id: 7, name: 'Jane' });
  author().plugin.notify_server_action?.('7', listed);
  await expect.poll(ids).toEqual(['7', '7']);
});

test('what a record lacks is absent; a failure is told until it is asked for again', async () => {
  // Faking `Date` alone leaves real timers running, which `expect.poll` needs.
  vi.useFakeTimers({ toFake: ['Date'] });
  const [none, failed] = [follow('8', 'born'), follow('9', 'born')];
  asked[0]?.[1](null);
  asked[1]?.[1](null, new UnexpectedError('No such author'));
  await expect.poll(() => [none, failed]).toEqual([[null], ['No such author']]);
  // After 119 seconds the failure is still told from memory. Two seconds later, at 121, it has
  // expired and reading it sends a new request for 9.
  vi.setSystemTime(Date.now() + 119_000);
  expect([follow('9', 'born'), ids()]).toEqual([['No such author'], ['8', '9']]);
  vi.setSystemTime(Date.now() + 2000);
  follow('9', 'born');
  expect(ids()).toEqual(['8', '9', '9']);
  vi.useRealTimers();
});
