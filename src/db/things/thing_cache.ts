import are_equal from 'fast-deep-equal';
import client_config from '@/client_config';
import { DONT_KNOW, NO_USER, range_states } from '@/constants/db';
import { HYDRATE_STRING } from '@/constants/hydration';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { info, error as log_error } from '@/logger';
import { autorun_top, Watcher } from '@/u/shared/async/autorun';
import { FakeKey, type Key, MakeKey, PromiseClass, WaitFor } from '@/u/shared/async/k_async';
import { OfflineError } from '@/u/shared/errors';
import { is_UUID, UUID } from '@/u/shared/ids';
import { is_record, json_deep_copy, own, set_own } from '@/u/shared/k_object';
import type { DB } from '../db';
import { count_saved, count_saved_edit, set_aside } from '../results/kept_numbers';
import type { ClientDBObject } from '../values/ClientDBObject';
import { LatestVersionSource, LOCAL_VERSION, type Local, type Version } from './local';
import { NoUser } from './no_user';

/*
 * The things that the app has read, each once, with the edits that the server has not saved yet.
 * Server data replace older ones only; edits apply at once and stay until the server has them.
 */

type Raw = Record<string, AuthorValue>;

/** A thing as the server sends it. */
export interface ThingAnswer {
  found?: boolean;
  _id?: string;
  _version?: number;
  _type?: string;
  _source?: Raw;
}

/** Server data that were handed over since start. */
export let global_data_items_loaded = 0;

// Reading

export function ensure_loading(db: DB, id: string): void {
  if (id === NO_USER) return;
  const { raw, error, from_storage } = db._local(id);
  // What failed for want of a connection is tried again when there is one.
  const waits = error instanceof OfflineError;
  if ((raw === undefined && !waits) || from_storage) reload(db, id);
}

/** Turned while nothing newer is on its way of which the answer to a change has told. */
export const get_newest_key = (db: DB, id: string): Key =>
  id === NO_USER ? FakeKey() : db._local(id).ready_key;

/**
 * What readers wait for. What is held is read, also while newer data are on their way: whoever taps goes
 * by what he sees.
 */
export function get_ready_key(db: DB, id: string): Key {
  const newest = get_newest_key(db, id);
  return newest.is_turned() || !db._has_local(id) ? newest : FakeKey();
}

export function register_dependency(db: DB, id: string): void {
  if (id === NO_USER) new NoUser().register_dependency();
  else db._local(id).dependency.register();
}

export const get_type = (db: DB, id: string): string | undefined =>
  id === NO_USER ? 'user' : db._locals.get(id)?.type;

export function get_data(db: DB, id: string): Raw | null {
  if (id === NO_USER) return new NoUser().raw();
  const { error, raw } = db._local(id);
  if (error) throw error;
  return is_record(raw) ? raw : null;
}

// Loading

const LONGEST_PAUSE = 30_000;
/** Milliseconds for which a failure counts. */
const ERROR_MS = 30_000;

export function reload(db: DB, id: string, clear_cache = false, attempt = 0): void {
  if (id === NO_USER) return;
  const local = db._local(id);
  local.from_storage = false;
  if (local._is_loading) return;
  local._is_loading = true;
  const latest_version = local.latest_version ?? 0;
  if (id.length > 100 && !is_UUID(id)) info('trying to load non-uuid thing', { id });
  const { appname, app_version } = db;
  const body = { id, appname, app_version, temp_db: db.cur_temp_db(), clear_cache };
  db.elasticsearch('get', body, (error, answer?: ThingAnswer) => {
    local._is_loading = false;
    if (error || !is_outdated(answer, latest_version)) {
      handle_get_response(db, id, error, answer);
      return;
    }
    // Applied, the old data would only ask for the new ones.
    const version = answer?._version;
    log_error('Got an out of date version in _reload', { id, latest_version, version });
    const again = () => reload(db, id, true, attempt + 1);
    if (attempt) setTimeout(again, Math.min(1000 * 2 ** (attempt - 1), LONGEST_PAUSE));
    else again();
  });
}

function is_outdated(answer: ThingAnswer | undefined, latest_version: number): boolean {
  const { _version, _type, _source } = answer ?? {};
  if (_version === undefined || _version >= latest_version) return false;
  return !(client_config.offline && _type === 'user' && _source?.kestro_employee_boolean === true);
}

export function handle_get_response(
  db: DB,
  id: string,
  error: unknown,
  answer?: ThingAnswer,
): void {
  if (error) set_error(db, id, error);
  else if (answer?.found) {
    set_data(db, id, answer._source ?? null, answer._type, answer._version as number);
  } else {
    // A thing that is gone is gone whatever is held of it.
    const local = db._local(id);
    const { version = 0, latest_version = 0 } = local;
    // Of one that it has yet to hear of, or that is hidden from the user, the server knows no version.
    const { _version: gone_since = 0, _type } = answer ?? {};
    if (gone_since) local.just_created = false;
    set_data(db, id, null, _type, Math.max(version, latest_version, gone_since));
  }
}

/** Without a connection what is held stays readable, and is loaded when there is one again. */
export function set_error(db: DB, id: string, error: unknown): void {
  const local = db._local(id);
  const is_offline = error instanceof OfflineError;
  if (is_offline) {
    if (local.raw === undefined) local.raw = local.flushed_raw;
    or_throw().location.once_online(() => reload(db, id));
  }
  if (!is_offline || local.raw === undefined) local.error = error;
  local.mark_ready();
  if (is_offline) return;
  setTimeout(() => {
    if (local.error !== error) return;
    // Who reads what has never come loads it.
    if (local.raw === undefined) local.dependency.invalidate();
    else reload(db, id);
  }, ERROR_MS);
}

// Applying data

export function set_data(
  db: DB,
  id: string,
  raw: Raw | null,
  type: string | null | undefined,
  version: Version,
  from_storage = false,
): PromiseClass<void> {
  if (id === NO_USER) {
    new NoUser()._write(raw);
    return new PromiseClass<void>();
  }
  if (version !== LOCAL_VERSION) global_data_items_loaded++;
  const promise = new PromiseClass<void>(undefined, 'data to be applied');
  const local = db._local(id);
  const { flushes } = local;
  wait_for_process_updates(db, id, version, () => {
    // Sent before they were dropped, and perhaps to somebody else.
    if (local.flushes !== flushes) {
      promise.resolve();
      return;
    }
    local.from_storage = from_storage;
    // Of what an earlier run has left, most is never read.
    if (!from_storage) local.watch();
    const had_edits = db.local_changes.has(id) || local.was_undone;
    const old_until = end_of_old_data(local, raw);
    if (version === LOCAL_VERSION) {
      if (type) local.just_created = true;
      if (!db.local_changes.has(id)) local.saved_raw = held_raw(local) ?? (type ? null : undefined);
      db.local_changes.add(id);
    } else if (!accepts(local, raw, version, promise)) return;
    local.is_unconfirmed = from_storage;
    const news = version === LOCAL_VERSION ? undefined : { version, had_edits, old_until };
    apply(local, raw, type, version, news);
    promise.resolve();
  });
  return promise;
}

/** The version before which the server had the thing as it was held here until now. */
function end_of_old_data({ version, next_version, raw, flushed_raw }: Local, fresh: Raw | null) {
  if (version !== undefined) return next_version ?? version + 1;
  const was_held = raw || flushed_raw;
  return was_held ? 0 : Number(fresh?.['Created Date'] ?? 0);
}

/** Whether the server's data are news. If not, the promise is settled, now or later. */
function accepts(
  local: Local,
  raw: Raw | null,
  version: number,
  promise: PromiseClass<void>,
): boolean {
  if (!is_news(local, raw, version)) {
    local.is_unconfirmed = false;
    promise.resolve();
    // Newer ones may have been told while these were on their way.
    if (local.is_outdated()) local.db._reload(local.id);
    return false;
  }
  if ((local.latest_version ?? 0) > version) {
    local._outstanding_set_data_promise?.resolve(promise);
    local._outstanding_set_data_promise = promise;
    local.db._reload(local.id);
    return false;
  }
  if (local.just_created && !raw) {
    promise.resolve();
    return false;
  }
  local.just_created = false;
  local.was_undone = false;
  local.version = version;
  local.db.newest_version = Math.max(local.db.newest_version, version);
  local.next_version = undefined;
  local.db.local_changes.delete(local.id);
  return true;
}

/** Since an earlier run the user may have lost sight of a field, which makes no new version. */
function is_news(local: Local, raw: Raw | null, version: number): boolean {
  const known = local.version ?? -1;
  if (!raw || version !== known) return version >= known;
  return local.is_unconfirmed && !are_equal(raw, local.raw);
}

const held_raw = ({ raw, flushed_raw }: Local) => (raw === undefined ? flushed_raw : raw);

function apply(
  local: Local,
  raw: Raw | null,
  type: string | null | undefined,
  version: Version,
  news?: News,
): void {
  const { db, id } = local;
  const old_raw = held_raw(local);
  local.flushed_raw = undefined;
  local.raw = raw;
  // Lists are told the type of what is gone, which itself has none: so it passes no filter.
  if (type && raw) local.type = type;
  if (local.type || !raw) {
    local.error = null;
    local.mark_ready();
    db.local_item_updated(id, raw, local.type, version);
  }
  local.dependency.invalidate();
  local._outstanding_set_data_promise?.resolve();
  local._outstanding_set_data_promise = undefined;
  // The first data that a search or a reader brings are no change. A thing that was gone may be back.
  const is_change =
    old_raw !== undefined ||
    version === LOCAL_VERSION ||
    local.latest_version_source === LatestVersionSource.EXTERNAL;
  if (!is_change) return;
  publish_change(db, id, type ?? local.type, old_raw ?? null, raw, news);
}

/** News of the server wait for the workflows that run there: all that they change shows at once. */
export function wait_for_process_updates(
  db: DB,
  id: string,
  version: Version,
  callback: () => void,
): void {
  const is_shown = version !== LOCAL_VERSION && db._local(id).ready_key.is_turned();
  if (is_shown) or_throw().workflow.wait_for_server(callback);
  else callback();
}

// Editing

/** For changes. What a user has changed in a thing that has yet to come, the next user doesn't change. */
export function when_ready(db: DB, id: string, change: () => void): void {
  ensure_loading(db, id);
  const local = db._locals.get(id);
  WaitFor(get_ready_key(db, id), () => {
    if (db._locals.get(id) === local) change();
  });
}

/** Without a path the members of the value replace those of the thing. */
export function set_local(
  db: DB,
  id: string,
  path: readonly string[] | undefined,
  value: AuthorValue,
): void {
  when_ready(db, id, () => {
    const data: Raw = json_deep_copy(get_data(db, id)) ?? {};
    if (path) put(data, path, value);
    else for (const [name, member] of Object.entries(value)) set_own(data, name, member);
    set_data(db, id, data, null, LOCAL_VERSION);
  });
}

function put(data: Raw, path: readonly string[], value: AuthorValue): void {
  let place = data;
  for (const name of path.slice(0, -1)) {
    const inner = own(place, name) ?? {};
    set_own(place, name, inner);
    place = inner;
  }
  set_own(place, path.at(-1) as string, value);
}

export function create(
  db: DB,
  type: string,
  initial_data: Raw | null = {},
  id = UUID(),
): ClientDBObject {
  // The server's data have the id too: lists are sorted by it.
  const data = { ...get_new_object_data(type, id), ...initial_data, _id: id };
  db._create_local(id, type);
  const thing = db.get_object(id);
  thing.set(data, { is_insert: true });
  return thing;
}

/** A user is made by himself, other things by the current user. */
export function get_new_object_data(type: string, id: string): Raw {
  const creator = type === 'user' ? id : or_throw().current_user()._id();
  const now = Date.now();
  return { 'Created By': HYDRATE_STRING + creator, 'Created Date': now, 'Modified Date': now };
}

/** What the server has not saved is dropped here too: a thing that it doesn't know disappears. */
export function undo_edits(db: DB, id: string): void {
  const local = db._local(id);
  local.just_created = false;
  local.was_undone = true;
  // Lists hear of what comes now, also of a thing that had been deleted here.
  local.latest_version_source = LatestVersionSource.EXTERNAL;
  db.local_changes.delete(id);
  db.flush(id);
}

/** What a change has made of the fields of a thing. */
export type FieldEdits = Record<string, { was: AuthorValue; now: AuthorValue }>;

export function fields_between(before: Raw, after: Raw): FieldEdits {
  const fields: FieldEdits = Object.create(null);
  for (const [name, now] of Object.entries(after)) {
    const was = own(before, name);
    if (!are_equal(was, now)) fields[name] = { was, now };
  }
  return fields;
}

/**
 * The server has refused an edit. What else its user has changed in the thing stays while that is on
 * its way. If nothing is, tells so: then the thing is to be read again.
 */
export function take_back(db: DB, id: string, fields?: FieldEdits): boolean {
  const { raw } = db._local(id);
  const is_awaited = [...db.unanswered_changes].some((things) => [...things()].includes(id));
  if (!is_awaited || !raw || !fields) return false;
  const refused = Object.entries(fields).filter(([name, { now }]) => are_equal(raw[name], now));
  const before = refused.map(([name, { was }]) => [name, was]);
  if (before.length) set_local(db, id, undefined, Object.fromEntries(before));
  return true;
}

/** The same, where the thing is to disappear if only the refused change has made it. */
export function undo_change(db: DB, id: string, fields?: FieldEdits): void {
  if (!take_back(db, id, fields)) db.undo_edits(id);
}

/** A thing as its user sees it while the server has yet to save it. */
export interface UnsavedEdit {
  id: string;
  type?: string;
  /** Null for a thing that was deleted. */
  data: Raw | null;
  is_new: boolean;
  /** What the change itself has written, beside others. */
  fields?: FieldEdits;
}

export function read_edit(db: DB, id: string): UnsavedEdit | undefined {
  const { raw = null, type, just_created } = db._local(id);
  return db.local_changes.has(id) ? { id, type, data: raw, is_new: just_created } : undefined;
}

export function restore_edit(db: DB, { id, type, data, is_new }: UnsavedEdit): void {
  const local = db._local(id);
  local.type ??= type;
  set_data(db, id, data, null, LOCAL_VERSION);
  local.just_created = is_new;
  if (is_new) local.saved_raw ??= null;
}

// News

/** By the thing's id: its new version, or "clear" for data that can't be trusted any more. */
export type ObjectUpdates = Record<string, number | 'clear'>;

/** A change that comes from the server. */
export interface News {
  version: number;
  /** It replaces what was changed here. */
  had_edits: boolean;
  /** Until that version the server had the thing as it was before. */
  old_until: number;
}

/** Asks each loaded search whether the change touches it; what can't be told is searched again. */
export function publish_change(
  db: DB,
  id: string,
  type: string | undefined,
  old_raw: Raw | null,
  new_raw: Raw | null,
  news?: News,
): void {
  for (const [cache_key, entry] of db.result_cache) {
    const { plan, ranges, from_storage } = entry;
    if (from_storage && !news?.had_edits) continue;
    const { local_change, watch_search_call, is_summary } = db.plan_kind(plan);
    let is_changed = false;
    for (const range of [...ranges]) {
      if (range.state !== range_states.AVAILABLE) continue;
      // A number may be here before the data of the things that it counts.
      const { search_version = -1, newest_version = search_version } = range;
      const is_counted = !!news && news.version <= search_version;
      if (from_storage) {
        const { saved_raw } = db._local(id);
        const is_news =
          !is_counted && count_saved(db, plan, range, id, type ?? '', saved_raw, new_raw);
        if (is_news) is_changed = true;
        continue;
      }
      if (is_summary && is_counted && !news.had_edits) continue;
      const is_unsure = is_summary && !!news && news.old_until <= search_version;
      const before = is_unsure ? DONT_KNOW : old_raw;
      if (is_summary && !news) set_aside(range);
      else if (is_summary) {
        const saved = news?.had_edits && !is_unsure ? db._local(id).saved_raw : before;
        count_saved(db, plan, range, id, type ?? '', saved, new_raw);
      }
      const { results } = range;
      const answer = local_change?.call(db, plan, range, id, type ?? '', before, new_raw);
      // Of groups some figures may be known, and others not.
      if (answer === true || range.results !== results) is_changed = true;
      // Where one part of a list knew of it and another didn't, what has moved over their border is in neither.
      const is_between_parts =
        !!news &&
        !is_counted &&
        search_version < newest_version &&
        news.old_until <= newest_version;
      if (answer !== DONT_KNOW && !(answer && is_between_parts)) continue;
      entry.is_doubtful = true;
      const search = watch_search_call?.(plan);
      if (search) db.notify_maybe_invalid(search, true);
    }
    const is_own = !news || news.had_edits;
    for (const range of entry.dropped ?? []) {
      const answer = local_change?.call(db, plan, range, id, type ?? '', old_raw, new_raw);
      if (answer !== true || !is_own) continue;
      entry.shows_dropped = true;
      is_changed = true;
    }
    if (!is_changed) continue;
    entry.is_edited = true;
    // Its reader keeps it on the device: unlike a list, a number can't be told later what it lacks.
    if (is_summary && news) entry.stored_count = undefined;
    db.invalidate_call_dependency(cache_key);
  }
}

/** Takes the versions of what a workflow wrote on the server, or "clear" for all that may differ. */
export function ensure_object_updates(db: DB, updates: ObjectUpdates | null | undefined): void {
  const being_saved = new Set([...db.unanswered_changes].flatMap((things) => [...things()]));
  for (const [id, told] of Object.entries(updates ?? {})) {
    if (id === NO_USER) continue;
    const local = db._local(id);
    // Of data that came before the answer lists may not have heard, and the change may lie on top of them again.
    const came_first = told !== 'clear' && told <= (local.version ?? -1) && !being_saved.has(id);
    const version = came_first ? 'clear' : told;
    // The device keeps what was just saved: the app may be closed before the server's data are here.
    const is_clear = version === 'clear';
    if (local.raw !== undefined && db.local_changes.has(id)) {
      const saved = is_clear ? (local.version ?? 0) : version;
      db.local_item_updated(id, local.raw, local.type, saved);
      count_saved_edit(db, id);
    }
    const is_news = is_clear || (local.version !== undefined && version > local.version);
    // The server's data lack what another change has yet to bring there: they would take it back here.
    const is_held = !is_clear && being_saved.has(id);
    if (is_held) local.note_version_between(version);
    const waits = local.ready_key.is_turned() && is_news && !is_held;
    if (waits) {
      local.wait_again(MakeKey(30, `data ensure_object_updates loaded for ${id}`));
      db.newer_data.add_key(local.ready_key);
      go_on_when_offline(local);
    }
    if (!is_clear) local.set_latest_version(version, LatestVersionSource.EXTERNAL);
    else if (waits) {
      // Whatever comes is newer.
      local.version = undefined;
      reload(db, id);
    }
  }
}

/** A load waits for hours if there is no connection. Meanwhile what is held is the newest. */
function go_on_when_offline(local: Local): void {
  const { ready_key } = local;
  const offline = autorun_top(() => Watcher(() => !or_throw().location.is_online()));
  offline.once_condition(true, () => local.go_on_with_dropped());
  WaitFor(ready_key, () => offline.destroy());
}
