import type { WorkflowEngine } from './client/workflow/WorkflowEngine';
import type { current_user, instance } from './db/client_db';
import type { ApplicationVersion } from './lang/app/ApplicationVersion';
import type { ElementDefinition } from './lang/contracts/element_definition';
import type { CallHost, HttpClient, MakeCall } from './lang/contracts/service';
import type { AuthorValue } from './lang/contracts/values';
import type { evaluate } from './lang/evaluation/evaluator';
import type { AppIndicator } from './lib/lib_factory';
import type { Locale } from './lib/locale';
import type { log } from './logger';
import type { KestroNativeBridge } from './mobile/native_bridge/KestroNativeBridge';
import type * as derived from './mobile/services/derived';
import type { LocationService } from './mobile/services/LocationService';
import type { UserService } from './mobile/services/UserService';
import type { VersionBehaviour } from './runtime_versions/base';
import type { ElementService } from './services/client/element_service';
import type { PageParamService } from './services/client/page_param_service';
import type { load_plugin, PluginPrefixes } from './services/shared/plugin_loader';
import type { PromiseClass } from './u/shared/async/k_async';
import { UnexpectedError } from './u/shared/errors';

/** The running app's services. Whoever provides a member adds it here, by `import type`. */
export interface LibObject {
  /** A translated system text. */
  get_text(section: string, key: string, language?: string): AuthorValue;
  /** Secrets that outside services were called with. Made by the first that has one. */
  bad_values_in_logs?: string[];
  /** As the app's definition names languages: "en_us". */
  app_language(): string;
  /** The value of a stored expression, and the id of its type. */
  evaluate: typeof evaluate;
  /** The running app's definition. */
  app(appname?: string, app_version?: string): ApplicationVersion;
  /** What changed between runtime versions, as the app's version has it. */
  rv(): VersionBehaviour;
  kestro_version(): number;
  /** The version of the plugin interface; absent on the phone. */
  api_version?(): number;
  /** The ids of the people who made the app; absent on the phone. */
  app_owners?(): Record<string, unknown>;
  /** Whether the editor runs the app. */
  is_edit_mode(): boolean;
  /** Whether a workflow of the app's server runs; absent on the phone. */
  is_api?(): boolean;
  appname(): string;
  app_version(): string;
  /** The app's address and the road to its server. */
  location: LocationService;
  workflow: WorkflowEngine;
  element: ElementService;
  /** What only a device can do; absent in a web page. */
  native_bridge: KestroNativeBridge;
  user: UserService;
  /** Only in the editor. */
  styles_tab?: { is_active(): boolean };
  /** The thing that a web page is about. */
  pageparam: Pick<PageParamService, '_dependency' | 'get' | 'invalidate'>;
  current_user: typeof current_user;
  /** The device's time zone by name. */
  current_timezone(): string;
  load_plugin: typeof load_plugin;
  /** What the name of a definition begins with, by kind: "Element:". */
  plugin_prefixes: PluginPrefixes;
  /** The definition of the element type that a reusable element makes, by its id. */
  load_custom(custom_id: string): ElementDefinition;
  /** The app's data. */
  db_instance: typeof instance;
  /** An index over the whole app that its server made. */
  derived: typeof derived.get;
  /** Of the app's language. */
  locale(): Locale;
  /** Of the device's language, where the platform tells it. */
  browser_locale(): Locale | undefined;
  log: typeof log;
  /** To addresses outside the app's server. */
  http_request: HttpClient;
  /** Of the app's server, which makes calls to outside services itself; absent on the phone. */
  make_call?: MakeCall;
  /** What it does for them beside. */
  call_host?: CallHost;
  /** Of a server, where a search that never ends holds up everybody; absent on the phone. */
  look_in_time?: <T>(text: string, pattern: RegExp, look: () => T) => T;
  /** Many may wait for the promise: what follows here runs in the name of whoever calls now. */
  in_own_run?: <T>(promise: PromiseClass<T>) => PromiseClass<T>;
  /** The current user's bucket, counted from 0; -1 without a user. */
  experiment(name: string, buckets: number): number;
  app_indicator(app?: string | AppIndicator, app_version?: string, temp_db?: unknown): AppIndicator;
  temp_db(): unknown;
  ignore_privacy_rules(): boolean;
  test_prod: boolean;
  ip: string;
}

/** The installed lib object, or a view of it while `extend` runs. */
let seen: LibObject | undefined;
let waiting: Array<() => void> = [];

/** The lib object, or nothing while no app is loaded. Ask each time; never hold the answer. */
export function Lib(): LibObject | undefined {
  return seen;
}
export default Lib;

export function or_throw(): LibObject {
  if (!seen) throw new UnexpectedError('No lib object is installed');
  return seen;
}

/** Runs the callback as soon as a lib object is installed: at once when one is. */
export function wait_for_lib(callback: () => void): void {
  if (seen) callback();
  else waiting.push(callback);
}

export function set_global_lib(lib: LibObject): void {
  seen = lib;
  const callbacks = waiting;
  waiting = [];
  for (const callback of callbacks) callback();
}

/** Members that are offered as operations, so that an override of them is a value to return. */
const operations = new Set(['appname', 'app_version', 'ignore_privacy_rules']);

/** Runs `fn` while the lib is seen with other answers; what `fn` schedules sees the installed one. */
export function extend<T>(overrides: Record<string, unknown>, fn: () => T): T {
  const outer = or_throw();
  const members = new Map<string | symbol, unknown>(
    Object.entries(overrides).map(([name, value]) => [
      name,
      operations.has(name) ? () => value : value,
    ]),
  );
  // What is set on the view belongs to the installed lib: its list of secrets is made on first need.
  seen = new Proxy(outer, {
    get: (lib, name) => (members.has(name) ? members.get(name) : Reflect.get(lib, name)),
  });
  try {
    return fn();
  } finally {
    seen = outer;
  }
}
