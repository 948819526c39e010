/*
 * Runs loading, writing and the handing out of ids against a fake server. A test puts its replies
 * into `answers`; `request` looks them up and notes each call in `asked`. Time is faked, so
 * gathered loads and queued writes leave only when a test advances the timers. Lib, store and
 * answers are new for each test, but what the modules keep themselves, such as the counts already
 * sent, carries over.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { lib_of } from '../../test/lib';

// Hoisted above the imports because `editor_json_write` calls `edit_mode_only()` and looks at
// `window` as soon as it is loaded.
vi.hoisted(() => {
  const entries = new Map<string, string>();
  const store = {
    getItem: (key: string) => entries.get(key) ?? null,
    setItem: (key: string, value: string) => void entries.set(key, String(value)),
    clear: () => entries.clear(),
  };
  Object.assign(globalThis, {
    window: globalThis,
    kestro_bundle_name: 'edit',
    localStorage: store,
  });
});

import { or_throw, set_global_lib } from '@/lib';
import { run_once } from '@/u/shared/async/autorun';
import { MakeKey, PromiseClass } from '@/u/shared/async/k_async';
import { encode_key, load_data_from_server } from './editor_json_load';
import { transaction_list, write } from './editor_json_write';
import { get_next_uid, set_up_uids, update_count } from './editor_uid_counter';

type Answer = (body: never) => unknown;

/** What the editor has asked, and how it is answered: a promise keeps it waiting, an error refuses. */
let asked: [address: string, body: unknown][];
/**
 * Keyed by the start of an address without its server prefix; the first key that fits answers.
 */
let answers: Record<string, Answer>;

function request(
  uri: string,
  body?: unknown,
  callback?: (error: unknown, reply?: unknown) => void,
) {
  asked.push([uri, body]);
  const name = uri.replace('server://appeditor/', '');
  const answer = Object.entries(answers).find(([start]) => name.startsWith(start))?.[1];
  // Called inside the promise, so that an answer that throws becomes a refusal. A GET has no body
  // and passes its name instead.
  const reply = new PromiseClass<never>(() => answer?.((body ?? name) as never) as never);
  if (callback) reply.callback(callback);
  return reply;
}

beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  asked = [];
  answers = { check_count: () => ({ editor_id: 7, id_counter: 42 }) };
  set_global_lib(
    Object.assign(
      lib_of({ appname: () => 'app', location: { post: request, get: request } as never }),
      {
        design_tab_is_ready: MakeKey(null, 'never'),
        get_session_id: () => 'session',
      },
    ),
  );
});
afterEach(() => vi.useRealTimers());

const load = (...path: string[]) => {
  const seen = vi.fn();
  load_data_from_server('app', 'test', path, seen);
  return seen;
};

// The list of keys is of change 5, `a` of 9, and the hashed part takes 10 from the batch reply
// instead of its own 8. The oldest, 5, must win, or changes after 5 would be taken as already
// contained.
test('what is loaded key by key is as old as the list of its keys', async () => {
  const places: Record<string, object> = {
    page: { keys: ['a', '__proto__'], last_change: 5 },
    'page.a': { data: 1, last_change: 9 },
    'page.__proto__': { path_version_hash: 'h', last_change: 9 },
  };
  answers.load_multiple = ({ path_arrays }: { path_arrays: string[][] }) => ({
    last_change: 10,
    data: path_arrays.map((path) => places[path.join('.')]),
  });
  answers.load_single = () => ({ data: 2, last_change: 8 });
  const seen = load('page');
  await vi.runAllTimersAsync();
  // Parsed, because in an object literal `__proto__` would name the prototype and not make a key.
  const data = JSON.parse('{"a":1,"__proto__":2}');
  expect(seen.mock.calls).toEqual([[undefined, { data, last_change: 5 }]]);
  // `toEqual` ignores the order of keys, so that is checked separately.
  expect(Object.keys(seen.mock.calls[0]?.[1].data)).toEqual(['a', '__proto__']);
});

test('whoever asks for a piece hears how it went, whatever goes wrong', async () => {
  // Two paths get an empty list, which fails the check of lengths for both. A single path gets a
  // hash, and building the address for it throws, as the character's code is above 255.
  answers.load_multiple = ({ path_arrays }: { path_arrays: string[][] }) =>
    path_arrays.length > 1 ? { data: [] } : { data: [{ path_version_hash: 'h' }], last_change: 1 };
  const [one, other] = [load('a'), load('b')];
  await vi.runAllTimersAsync();
  const unspeakable = load('日');
  await vi.runAllTimersAsync();
  for (const seen of [one, other, unspeakable]) {
    expect(seen.mock.calls.map(([error]) => error)).toEqual([expect.any(Error)]);
  }
  // The 16 bits 01100 00101 10001 0 are read as 12, 5, 17 and, padded with zeros, 0.
  expect(encode_key('ab')).toBe('c5h0');
});

test('writes that belong together travel together, and one faulty listener stops nobody', async () => {
  update_count('app', 50);
  // Forgets anything `update_count` may have asked, so that only writes are counted below.
  asked = [];
  const change = (path: string) => ({ appname: 'app', app_version: 'test', path: [path], data: 1 });
  const heard: unknown[] = [];
  const transaction = MakeKey(null, 'several steps');
  transaction_list.add_key(transaction);
  write(change('a'), () => {
    throw new Error('Faulty');
  });
  write(change('b'), (error) => heard.push(error));
  answers.write = () => ({ last_change: 3 });
  // Longer than the send delay of one second: it is the unturned key that holds the writes back.
  await vi.advanceTimersByTimeAsync(2000);
  expect(asked).toEqual([]);
  transaction.turn();
  await vi.advanceTimersByTimeAsync(1000);
  write(change('c'), (error) => heard.push(error));
  await vi.advanceTimersByTimeAsync(1000);
  const paths = asked.map(([, body]) =>
    (body as { changes: { path_array?: string[] }[] }).changes.map((one) => one.path_array?.[0]),
  );
  // The undefined path is the `id_counter` entry. It is missing beside `c` because the count has
  // not changed since the first request.
  expect([paths, heard]).toEqual([
    [['a', 'b', undefined], ['c']],
    [undefined, undefined],
  ]);
});

test('ids go on behind those of an imported definition', async () => {
  const commit = vi.fn();
  const app = { json: { child: () => ({ get: () => 500 }) }, commit };
  const undostack = { WRITE: 1, get_write_mode: () => 1 };
  const design_tab_is_ready = MakeKey(null, 'the design tab');
  Object.assign(or_throw(), { app: () => app, undostack, design_tab_is_ready });
  set_up_uids('imported');
  // No timer is advanced afterwards, so the count must be stored and the commit made by the time
  // this returns.
  design_tab_is_ready.turn();
  expect([localStorage.getItem('uid_count_imported'), commit.mock.calls.length]).toEqual([
    '500',
    1,
  ]);
});

test('an id waits for the server, also where a computation asks and the store was emptied', async () => {
  const made = (appname: string) => {
    const ids = vi.fn();
    // `run_once` lets the computation wait for an id that is not there yet; the callback hears
    // only the finished one.
    run_once(30, () => get_next_uid(appname)).then(ids);
    return ids;
  };
  const reply = new PromiseClass<object>(undefined, 'the server');
  answers.check_count = () => reply;
  set_up_uids('waiting');
  const first = made('waiting');
  await vi.advanceTimersByTimeAsync(1000);
  expect(first).not.toHaveBeenCalled();
  reply.resolve({ editor_id: 7, id_counter: 42 });
  await vi.advanceTimersByTimeAsync(1000);
  expect(first).toHaveBeenCalledWith('AAu7');

  localStorage.clear();
  answers.check_count = () => ({ editor_id: 8, id_counter: 48 });
  const later = [1, 2, 3].map(() => made('waiting'));
  await vi.advanceTimersByTimeAsync(1000);
  // The first two ids still end in 7, the editor id of the earlier answer; the third ends in 8,
  // that of the new one.
  expect(later.map((ids) => ids.mock.lastCall?.[0])).toEqual(['AAv7', 'AAw7', 'ABA8']);
});

test('ids never come twice', async () => {
  set_up_uids('app');
  expect([1, 2, 3, 4].map(() => get_next_uid('app'))).toEqual(['AAu7', 'AAv7', 'AAw7', 'ABA7']);
  // Late news of a lower count change nothing.
  const slow = new PromiseClass<object>(undefined, 'the network');
  // Both updates get this same late reply. Its 150 is above the first count but below the second,
  // so taking it over would lower 200.
  answers.set_count = () => slow;
  update_count('app', 100);
  update_count('app', 200);
  slow.resolve({ id_counter: 150 });
  expect(localStorage.getItem('uid_count_app')).toBe('200');
  update_count('app', 175_478_790);
  const far = new Set(Array.from({ length: 100 }, () => get_next_uid('app')));
  // A set drops repeats, so a size of 100 means that all the ids differ.
  expect(far.size).toBe(100);
});
