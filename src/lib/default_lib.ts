import seedrandom from 'seedrandom';
import { WorkflowEngine } from '@/client/workflow/WorkflowEngine';
import { NO_USER } from '@/constants/db';
import { load_custom } from '@/core/core_elements/load_custom';
import { evaluate } from '@/lang/evaluation/evaluator';
import { app_language, get_text } from '@/languages';
import { type LibObject, or_throw } from '@/lib';
import { log } from '@/logger';
import { on_visibility_change } from '@/platform/visibility';
import { get_rv } from '@/runtime_versions';
import type { VersionBehaviour } from '@/runtime_versions/base';
import { to_known_version } from '@/runtime_versions/version_registry';
import { PageParamService } from '@/services/client/page_param_service';
import { load_plugin, type PluginPrefixes, type_to_prefix } from '@/services/shared/plugin_loader';
import { Box } from '@/u/shared/async/autorun';
import { require_date_library } from '@/u/shared/dates';
import { http_request_client } from './http_request';
import { type AppIndicator, getLibFactory } from './lib_factory';
import { Locale } from './locale';

export {
  http_request_client,
  reset_do_request_client,
  set_do_request_client,
} from './http_request';

export function register(): void {
  getLibFactory().registerLibCreator('default', get);
}

/** What every app needs. Loading an app adds the members that depend on it. */
export const get = () =>
  ({
    kestro_version,
    rv: () => get_rv(kestro_version()) as VersionBehaviour,
    evaluate,
    load_plugin,
    plugin_prefixes: plugin_prefixes(),
    load_custom,
    current_timezone,
    log,
    workflow: new WorkflowEngine(),
    pageparam: new PageParamService(),
    app_language,
    get_text,
    locale: () => Locale.from_posix(or_throw().app_language()),
    browser_locale: () => {
      const tag = globalThis.navigator?.language;
      return tag ? Locale.from_ietf(tag) : undefined;
    },
    test_prod: false,
    ip: '',
    app_indicator,
    temp_db: () => null,
    http_request: http_request_client,
    experiment,
  }) satisfies Partial<LibObject>;

let timezone: Box<string> | undefined;

/**
 * Phones travel while the app is open for days: what shows a date follows when the user comes back to
 * it. Nobody needs the library of zones before he asks for one.
 */
function current_timezone(): string {
  if (!timezone) {
    const guess = () => require_date_library().tz.guess(true);
    const known = Box(guess());
    on_visibility_change((is_visible) => {
      if (is_visible) known.set(guess());
    });
    timezone = known;
  }
  return timezone();
}

const kestro_version = (): number =>
  to_known_version(
    globalThis.kestro_version ?? or_throw().app().get_public_setting('kestro_version'),
  );

const plugin_prefixes = () =>
  Object.fromEntries(
    Object.entries(type_to_prefix).map(([kind, word]) => [kind, `${word}:`]),
  ) as PluginPrefixes;

/** What is not given is that of the running app. */
function app_indicator(
  app?: string | AppIndicator,
  app_version?: string,
  temp_db?: unknown,
): AppIndicator {
  const lib = or_throw();
  const record = app instanceof Object ? app : { appname: app, app_version, temp_db };
  record.appname ??= lib.appname();
  record.app_version ??= lib.app_version();
  record.temp_db ??= lib.temp_db();
  return record;
}

/** The bucket of the current user: the same one at each call. Nobody's is -1. */
function experiment(name: string, buckets: number): number {
  const id = or_throw().current_user()?._id() ?? NO_USER;
  return id === NO_USER ? -1 : Math.floor(seedrandom(name + id)() * buckets);
}
