import { watch } from '@/client/notifier_client';
import client_config from '@/client_config';
import { EditorUidTopic } from '@/constants/notifier_topics';
import { HOUR_MS } from '@/constants/time';
import { editor_globals, editor_lib } from '@/editor/host';
import { appquery } from '@/lang/appquery';
import type { AuthorValue } from '@/lang/contracts/values';
import { info, error as log_error } from '@/logger';
import { alert } from '@/platform/alert';
import { human_friendly } from '@/shared/human_friendly';
import { events } from '@/u/client_storage';
import { run_once } from '@/u/shared/async/autorun';
import { ensure_ready, Switch, WaitFor } from '@/u/shared/async/k_async';
import { Unauthorized, UnauthorizedEmployee, UnexpectedError } from '@/u/shared/errors';
import { get_or_make } from '@/u/shared/get_or_make';
import { short_uid } from '@/u/shared/ids';
import { edit_mode_only, running_test } from '@/u/shared/run_environment';
import { may_pass, try_again } from './editor_json/next_try';

edit_mode_only();

/*
 * Names new objects of a definition. An id is a number, which the browser counts on from what the server
 * last told, and the server's id for this editor: so two authors never make the same one.
 */

const COUNT = 'uid_count_';
const BROWSER_ID = 'uid_browser_id';
const HIGHEST_BROWSER_ID = 10_000_000;
const RECHECK_EVERY = 6 * HOUR_MS;

/** Numbers are taken in steps, and the first of each step stay unused. */
const STEP = 6;
const SKIPPED = 3;

/** `short_uid` keeps this many digits only: from here on, so many neighbours make one id. */
const COARSE_FROM = 175_478_784;
const NEIGHBOURS = 16;

interface CountReply {
  editor_id?: string | number;
  id_counter?: number | string;
}

/** A switch for each app, on while its count is in step with the server's. */
export const _is_uids_setup: Record<string, Switch> = {};

const counters = new Map<string, { editor_id: string | number; reserve: number[] }>();
const followed = new Set<string>();

const counter_of = (appname: string) =>
  get_or_make(counters, appname, () => ({ editor_id: -1, reserve: [] }));

const switch_of = (appname: string, name = `uids set up for ${appname}`) => {
  _is_uids_setup[appname] ??= new Switch(name);
  return _is_uids_setup[appname];
};

/** Has to be called for an app before anything else here. A refresh makes readers of the count wait. */
export function set_up_uids(appname: string, { force_refresh = false } = {}): void {
  if (running_test()) {
    switch_of(appname, 'fake switch').turn_on();
    return;
  }
  const known = _is_uids_setup[appname];
  if (force_refresh ? !known?.is_turned() : known) return;
  const is_set_up = switch_of(appname);
  is_set_up.turn_off();
  const begin = (failures: number): void =>
    check(appname, (error) => {
      const will_try = error && may_pass(error);
      if (error && (failures || !will_try)) handle_app_load_errors(error);
      if (will_try) try_again(failures + 1, () => begin(failures + 1));
      if (error) return;
      is_set_up.turn_on();
      follow(appname);
      setInterval(() => check(appname, () => {}), RECHECK_EVERY);
    });
  begin(0);
  WaitFor(editor_lib().design_tab_is_ready, () => take_over_stored_count(appname));
}

function check(appname: string, done: (error: unknown) => void): void {
  const body = { appname, browser_id: browser_id() };
  editor_lib().location.post<CountReply>('server://appeditor/check_count', body, (error, reply) => {
    done(error ?? take(appname, reply));
  });
}

/** Gives what is wrong with the reply. Without a count nobody could be given an id. */
function take(appname: string, reply: CountReply = {}): unknown {
  const count = to_count(String(reply.id_counter));
  if (!count) return new UnexpectedError('The server has no count of ids', { appname });
  counter_of(appname).editor_id = reply.editor_id ?? -1;
  update_count(appname, count);
  return undefined;
}

function browser_id(): string {
  const known = localStorage.getItem(BROWSER_ID);
  if (known) return known;
  const made = String(Math.round(Math.random() * HIGHEST_BROWSER_ID));
  localStorage.setItem(BROWSER_ID, made);
  return made;
}

function follow(appname: string): void {
  if (followed.has(appname) || client_config.environment_name === 'qa') return;
  followed.add(appname);
  watch(
    [EditorUidTopic, appname],
    () => get_raw_count(appname) || 0,
    ({ message }) => {
      const count = to_count(message);
      if (count) update_count(appname, count);
    },
  );
}

/** The definition keeps a count, too, which may be higher after an import. */
function take_over_stored_count(appname: string): void {
  const { undostack } = editor_lib();
  if (undostack.get_write_mode() !== undostack.WRITE) return;
  const app: AuthorValue = appquery.app();
  const highest = () =>
    Math.max(Number(app.json.child('uid_counter').get()) || 0, get_count_or_wait(appname));
  run_once(30, highest).then((count) => {
    update_count(appname, count);
    app.commit();
  });
}

export function get_next_uid(appname: string): string {
  const counter = counter_of(appname);
  if (!counter.reserve.length) {
    const numbers = next_numbers(get_count_or_wait(appname));
    update_count(appname, numbers.at(-1) as number);
    counter.reserve = numbers;
  }
  return short_uid(counter.reserve.shift() as number, counter.editor_id);
}

function next_numbers(count: number): number[] {
  if (count + STEP < COARSE_FROM) {
    return Array.from({ length: STEP - SKIPPED }, (_, index) => count + SKIPPED + 1 + index);
  }
  const first = Math.floor(Math.max(count, COARSE_FROM - 1) / NEIGHBOURS) + 1;
  return Array.from({ length: STEP - SKIPPED }, (_, index) => (first + index) * NEIGHBOURS);
}

const to_count = (text: string | null | undefined): number | false => {
  const count = Number.parseInt(text ?? '', 10);
  return Number.isNaN(count) ? false : count;
};

export const get_raw_count = (appname: string): number | false =>
  to_count(localStorage.getItem(COUNT + appname));

/** For computations: waits while the count is being fetched. Nobody may go on meanwhile, as with a 0. */
export function get_count_or_wait(appname: string): number {
  stored_or_refreshed(appname);
  ensure_ready(switch_of(appname), false);
  return get_raw_count(appname) || 0;
}

export function get_count_or_throw(appname: string): number {
  const count = stored_or_refreshed(appname);
  if (count !== false) return count;
  const stored_uid = localStorage.getItem(COUNT + appname);
  throw new UnexpectedError('Invalid uid counter; aborting action to avoid damage to app', {
    stored_uid,
  });
}

function stored_or_refreshed(appname: string): number | false {
  const count = get_raw_count(appname);
  if (count === false) set_up_uids(appname, { force_refresh: true });
  return count;
}

/** The count only rises. Gives the one that holds. */
export function update_count(appname: string, count: number): number {
  const stored = get_raw_count(appname) || 0;
  if (!(count > stored)) return stored;
  localStorage.setItem(COUNT + appname, String(count));
  const body = { appname, count };
  editor_lib().location.post<CountReply>('server://appeditor/set_count', body, (error, reply) => {
    const told = error ? false : to_count(String(reply?.id_counter));
    // Meanwhile it may have risen above both.
    if (told && told > (get_raw_count(appname) || 0)) {
      localStorage.setItem(COUNT + appname, String(told));
    }
  });
  return count;
}

// Counts outlive a clearing of the full store: without them, ids would be given out again.
let saved: [name: string, count: string][] = [];
events.on('pre_clear', () => {
  saved = Object.entries(localStorage).filter(([name]) => name.startsWith(COUNT));
});
events.on('clear', () => {
  for (const [name, count] of saved) localStorage.setItem(name, count);
  saved = [];
});

let has_handled_load_error = false;

/**
 * Tells the author why an app can't be opened. Who may not open this version is led to one that he may,
 * and who may open none leaves the editor.
 */
export function handle_app_load_errors(err: unknown, original_app_version?: string): unknown {
  if (has_handled_load_error) return err;
  has_handled_load_error = true;
  const { location } = editor_lib();
  type Versions = Record<string, { access_permitted?: boolean }>;
  const body = { appname: appquery.appname() };
  location.post<Versions>('server://appeditor/get_versions', body, (get_versions_err, versions) => {
    if (get_versions_err) {
      if (!is_refusal(get_versions_err)) {
        log_error('failed to get version metadata while handling editor load errors', {
          get_versions_err,
        });
      }
    } else if (original_app_version && !versions?.[original_app_version]?.access_permitted) {
      const open = appquery.app_version();
      if (open !== original_app_version && versions?.[open]?.access_permitted) return;
      info('Trying to fetch from inaccessible version, redirecting to test', {
        original_app_version,
      });
      editor_globals().change_to_version('test');
      return;
    }
    alert(human_friendly(err));
    if (is_refusal(err)) leave(err, original_app_version, get_versions_err);
  });
  return err;
}

const is_refusal = (error: unknown) =>
  error instanceof Unauthorized || error instanceof UnauthorizedEmployee;

function leave(err: unknown, original_request_app_version: unknown, get_versions_err: unknown) {
  const { stay_on_editor_load_errors, ask_main_cluster_for_app_permissions } = client_config;
  if (stay_on_editor_load_errors && !ask_main_cluster_for_app_permissions) return;
  const query = client_config.is_dedicated ? `?referring_app=${appquery.appname()}` : '';
  info('Unauthorized app load attempt, redirecting to Vantor', {
    err,
    original_request_app_version,
    get_versions_err,
  });
  window.location.href = editor_lib().location.get_base_for_vantor() + query;
}
