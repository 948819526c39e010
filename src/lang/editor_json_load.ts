import { SPECIAL_APPS } from '@/constants/special_apps';
import { get_issues_off_status } from '@/editor/issues_off';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { MakeKey, MakeKeyList, PromiseClass } from '@/u/shared/async/k_async';
import { UnexpectedError } from '@/u/shared/errors';
import { get_or_make } from '@/u/shared/get_or_make';
import { set_own } from '@/u/shared/k_object';
import { running_test } from '@/u/shared/run_environment';

/*
 * Fetches pieces of an app's definition for the editor's copy. Whoever asks within a few milliseconds
 * shares a request. The server answers for each piece with its data, with the keys by which it is to be
 * loaded, or with a hash under which the data can be had, and kept, by themselves.
 */

/** Stored keys, from the root down. */
export type Path = readonly string[];

export interface Loaded {
  data: AuthorValue;
  /** The number of the app's latest change when this was read. */
  last_change: number | string | null;
}

type Callback = (error: unknown, loaded?: Loaded) => void;

interface Element {
  data?: AuthorValue;
  keys?: string[];
  path_version_hash?: string;
  last_change?: number | string;
}

interface Load {
  path: Path;
  callback: Callback;
}

const GATHERING_TIME = 5;
const LARGEST_BATCH = 100;
const MOST_SINGLE_REQUESTS = 10;

/** Turned while nothing is being loaded. */
export const currently_loading_data = MakeKeyList();

class Version {
  readonly appname: string;
  readonly app_version: string;
  private waiting: Load[] = [];
  private is_scheduled = false;

  constructor(appname: string, app_version: string) {
    this.appname = appname;
    this.app_version = app_version;
  }

  load(path: Path, callback: Callback): void {
    const key = MakeKey(null, `loading ${path.join(',')}`);
    currently_loading_data.add_key(key);
    const answer: Callback = (error, loaded) => {
      key.turn();
      callback(error, loaded);
    };
    if (running_test()) {
      tell(() => this.load_alone(path), answer);
      return;
    }
    this.waiting.push({ path, callback: answer });
    this.schedule();
  }

  private schedule(): void {
    if (this.is_scheduled) return;
    this.is_scheduled = true;
    setTimeout(() => {
      this.is_scheduled = false;
      const batch = this.waiting.splice(0, LARGEST_BATCH);
      if (this.waiting.length) this.schedule();
      this.send(batch);
    }, GATHERING_TIME);
  }

  private send(batch: Load[]): void {
    const path_arrays = batch.map(({ path }) => path);
    const address = `server://appeditor/load_multiple_paths/${this.appname}/${this.app_version}`;
    const request = () =>
      or_throw().location.post<{ data: Element[]; last_change: number }>(address, { path_arrays });
    tell(request, (error, reply) => {
      const problem =
        error ??
        (reply?.data?.length === batch.length
          ? undefined
          : new UnexpectedError('assertion error, mismatch', { path_arrays, reply }));
      batch.forEach(({ path, callback }, index) => {
        if (problem || !reply) callback(problem);
        else tell(() => this.read(path, reply.data[index] ?? {}, reply.last_change), callback);
      });
    });
  }

  /** `last_change` is that of the reply: it holds for an element that names none. */
  private read(path: Path, element: Element, last_change?: number | string): PromiseClass<Loaded> {
    if (path.join('.') === '_index.issues_list' && get_issues_off_status()) {
      return new PromiseClass({ data: {}, last_change: element.last_change ?? null });
    }
    const { path_version_hash, keys } = element;
    if (path_version_hash) {
      if (last_change === undefined) throw new UnexpectedError('needs override_last_change');
      return this.load_alone(path, path_version_hash).then((loaded) => ({
        ...loaded,
        last_change,
      }));
    }
    const own = element.last_change ?? last_change ?? null;
    if (!keys) return new PromiseClass({ data: element.data ?? null, last_change: own });
    return this.load_by_key(path, keys, own);
  }

  /**
   * The piece is as old as its oldest part. Its keys are such a part: whatever was added since they were
   * read is in none of the data, so it has to come with the later changes.
   */
  private load_by_key(
    path: Path,
    keys: string[],
    last_change: Loaded['last_change'],
  ): PromiseClass<Loaded> {
    const outcome = new PromiseClass<Loaded>(undefined, `the keys of ${path.join('.')}`);
    const data: Record<string, AuthorValue> = Object.fromEntries(keys.map((key) => [key, null]));
    let oldest = last_change;
    let left = keys.length;
    if (!left) outcome.resolve({ data, last_change });
    for (const key of keys) {
      this.load([...path, key], (error, loaded) => {
        if (error || !loaded) {
          outcome.reject(error);
          return;
        }
        set_own(data, key, loaded.data);
        oldest = older(oldest, loaded.last_change);
        if (--left === 0) outcome.resolve({ data, last_change: oldest });
      });
    }
    return outcome;
  }

  private load_alone(path: Path, hash = 'no_version_hash'): PromiseClass<Loaded> {
    const { appname, app_version } = this;
    const parts = ['server://appeditor/load_single_path', appname, app_version, hash];
    const url = [...parts, ...path.map(encode_key)].join('/');
    return when_there_is_room(() => or_throw().location.get<Element>(url)).then((response) => {
      const { path_version_hash, last_change } = response;
      if (path_version_hash && last_change === undefined) {
        throw new UnexpectedError('response is missing last_change', { url, response });
      }
      return this.read(path, response, path_version_hash ? last_change : undefined);
    });
  }
}

const older = (one: Loaded['last_change'], other: Loaded['last_change']) =>
  one === null || (other !== null && Number(other) < Number(one)) ? other : one;

/** Also of what goes wrong before there is a promise. */
function tell<T>(
  start: () => PromiseClass<T>,
  callback: (error: unknown, value?: T) => void,
): void {
  new PromiseClass<T>(start).callback((error, value) => callback(error ?? undefined, value));
}

const waiting_requests: (() => void)[] = [];
let requests_in_flight = 0;

function when_there_is_room<T>(request: () => PromiseClass<T>): PromiseClass<T> {
  const outcome = new PromiseClass<T>(undefined, 'a place among the single requests');
  const end = () => {
    requests_in_flight--;
    setTimeout(start_requests);
  };
  waiting_requests.push(() => {
    requests_in_flight++;
    const sent = new PromiseClass<T>(request);
    sent.callback(end);
    outcome.resolve(sent);
  });
  start_requests();
  return outcome;
}

function start_requests(): void {
  while (requests_in_flight < MOST_SINGLE_REQUESTS && waiting_requests.length) {
    waiting_requests.shift()?.();
  }
}

const ALPHABET = '0123456789abcdefghjkmnpqrtuvwxyz';

/** Five bits of the key's bytes to a character, so that any key has room in an address. */
export function encode_key(key: string): string {
  let bits = '';
  for (let at = 0; at < key.length; at++) {
    const code = key.charCodeAt(at);
    if (code > 255) throw new UnexpectedError('a key has no room in an address', { key });
    bits += code.toString(2).padStart(8, '0');
  }
  const groups = bits.match(/.{1,5}/g) ?? [];
  return groups.map((group) => ALPHABET[Number.parseInt(group.padEnd(5, '0'), 2)]).join('');
}

const versions = new Map<string, Version>();
const name_of = (...parts: string[]) => parts.join('_');

function load(appname: string, app_version: string, path: Path, callback: Callback): void {
  const make = () => new Version(appname, app_version);
  get_or_make(versions, name_of(appname, app_version), make).load(path, callback);
}

/** Loads one piece. The callback is called once. */
export const load_data_from_server = in_test_app() ? load_once : load;

function in_test_app(): boolean {
  return !!globalThis.document?.location?.href?.includes('test_app');
}

const kept = new Map<string, string>();

/** Of an app that nobody changes meanwhile each piece is loaded a single time. */
function load_once(appname: string, app_version: string, path: Path, callback: Callback): void {
  if (SPECIAL_APPS.get(appname)?.test) {
    load(appname, app_version, path, callback);
    return;
  }
  const name = name_of(appname, app_version, ...path);
  const known = kept.get(name);
  if (known !== undefined) {
    callback(undefined, JSON.parse(known));
    return;
  }
  load(appname, app_version, path, (error, loaded) => {
    if (!error) kept.set(name, JSON.stringify(loaded));
    callback(error, loaded);
  });
}
