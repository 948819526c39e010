/*
 * Takes log entries, drops those beyond a limit per message and in total, and passes the rest to
 * the console, the page's error list, the app's debugger and the server, as level and severity
 * decide. The limit is checked at once; the rest runs inside autorun_top, where a failure is
 * caught and printed. The counters belong to the module and are not reset here, so the limits hold
 * as long as it stays loaded. Debugger and server are reached only once Lib offers a workflow and
 * a location.
 */
import client_config from '@/client_config';
import Lib, { type LibObject } from '@/lib';
import type { Level, LogData } from '@/logger';
import { clean_entry, clean_stack } from '@/shared/clean_args';
import { level_gte } from '@/shared/log_preprocess';
import { masker } from '@/shared/secrets';
import { all_page_errors } from '@/u/shared/all_page_errors';
import { autorun_top } from '@/u/shared/async/autorun';
import { ReactiveGlobalState } from '@/u/shared/async/reactive_state';
import { OfflineError } from '@/u/shared/errors';
import { UUID } from '@/u/shared/ids';
import { is_edit_mode, is_plugin_edit_mode } from '@/u/shared/run_environment';
import { print_entry, severity_for_person } from './print_entry';

/** Entries of the whole run, whatever their level and whether or not anybody sees them. */
const LIMIT = 20;
/**
 * The sixth entry with the same message is dropped even if the total is far from 20, so one noisy
 * message can't use up the whole allowance.
 */
const LIMIT_PER_MESSAGE = 5;

const page_load_time = Date.now();
/**
 * Entries without a message share the key undefined, and with it one allowance of five.
 */
const entries_by_message = new Map<string | undefined, number>();
let entries = 0;
let told_of_limit = false;
/** Entries of level error and above that were posted. */
let session_count = 0;

/** Limits, prints, keeps and posts entries. It never throws, and no computation depends on it. */
export function log(level: Level, message: string | undefined, given: LogData): void {
  if (!is_allowed(message)) return;
  // The caller's record takes the entry's code, unless it is frozen, or null from plugin code.
  const data = Object.isExtensible(given) ? given : { ...given };
  autorun_top(() => {
    try {
      // A code that the record already has is kept. The post sends it as its fiber_id.
      data.code ??= UUID();
      handle(level, message, data);
    } catch (failure) {
      // Goes straight to the console, because calling log here could fail in the same way again.
      console.error(clean_stack(failure));
    }
  });
}

function is_allowed(message: string | undefined): boolean {
  const same = entries_by_message.get(message) ?? 0;
  // Both limits are tested before either counter is raised, so a refused entry uses up nothing.
  if (same < LIMIT_PER_MESSAGE && entries < LIMIT) {
    entries_by_message.set(message, same + 1);
    entries += 1;
    return true;
  }
  if (!told_of_limit) {
    console.warn('Note: we are hiding further messages to avoid excess logging');
    told_of_limit = true;
  }
  return false;
}

function handle(level: Level, message: string | undefined, data: LogData): void {
  // An entry with a severity is printed even when its level is below the one set for the console.
  const severity = severity_for_person(data);
  const is_printed = !!severity || level_gte(level, client_config.browser_console_log_level);
  const is_posted = !data.server_generated && level_gte(level, 'info');
  const clean = is_printed || is_posted ? { level, ...clean_entry(message, data) } : undefined;

  if (is_printed && clean) print_entry(clean, data);
  // This comes before the check for Lib, so warnings raised before an app has loaded are collected
  // too.
  if (level_gte(level, 'warn')) all_page_errors.push({ message, stack: data.stack, data, level });

  // Absent until an app has loaded.
  const lib: Partial<LibObject> | undefined = Lib();
  if (!lib?.workflow || !lib.location) return;
  if (level_gte(severity, 'warn')) {
    lib.workflow.debugger?.reportError(problem(message, data, level_gte(severity, 'error')));
  }
  if (is_posted && clean) post(clean, lib.location, lib.app_version?.());
}

/** An entry as the debugger shows it to the app's owner. */
function problem(message: string | undefined, data: LogData, is_error: boolean) {
  // An event decides the type before an action, and an action before an element. With both an
  // event and an action the type is 'workflow', while the instance is still the action.
  const { event, action, element_instance, prop_name, display } = data;
  const place = (event && 'workflow') || (action && 'action') || (element_instance && 'element');
  return {
    type: place || (is_error ? 'general' : 'warning'),
    instance: action ?? element_instance,
    event,
    prop_name,
    error: { message: display ?? message },
  };
}

function post(
  { level, message, data }: { level: Level; message: string | undefined; data: LogData },
  location: LibObject['location'],
  app_version: string | undefined,
): void {
  const record = {
    level,
    message,
    data,
    server_connection_problems: ReactiveGlobalState.server_connection_problems,
    session_count,
    js_user_agent: globalThis.navigator?.userAgent,
    page_load_time,
    client_commit_sha: client_config.commit_sha,
    client_commit_timestamp: client_config.commit_timestamp,
    // A link from a mail lets whoever has it choose a new password.
    client_page_url: masker([])(location.my_location()),
    client_app_version: app_version,
    mode: is_plugin_edit_mode() ? 'plugin' : is_edit_mode() ? 'edit' : 'run',
  };
  // Raised after the record is built, so the first error is posted with a session_count of 0 and
  // the second with 1.
  if (level_gte(level, 'error')) session_count += 1;
  location.request('server-canonical://bug/client_log', 'POST', record, {
    cb: (failure?: unknown) => {
      // Being offline is passed over silently. Other failures are printed, not logged, or a failed
      // post would lead to another post.
      if (failure && !(failure instanceof OfflineError)) console.error(clean_stack(failure));
    },
    fiber_id: String(data.code),
  });
}

export const is_ignorable_error = (_: unknown): boolean => false;

export function is_test_failure(logged: unknown, level: Level): boolean {
  return level_gte(level, 'error') && (logged instanceof Error || typeof logged === 'string');
}

export function fiber_wrapper<T>(fn: T): T {
  return fn;
}
