import { dehydrate_tree } from '@/db/hydrate';
import { register_values } from '@/db/values/register_values';
import type { ApplicationVersion } from '@/lang/app/ApplicationVersion';
import type { HttpClient, MakeCall } from '@/lang/contracts/service';
import { make_run_app } from '@/lang/lang';
import { find_text, first_language, known_language, type Translations } from '@/languages';
import { extend, type LibObject, or_throw, set_global_lib } from '@/lib';
import * as default_lib from '@/lib/default_lib';
import { Location } from '@/locations';
import { register_logger } from '@/logger';
import * as derived from '@/mobile/services/derived';
import * as plugin_loader from '@/services/shared/plugin_loader_init';
import { Dependency } from '@/u/shared/async/dependency';
import { PromiseClass } from '@/u/shared/async/k_async';
import { UnexpectedError } from '@/u/shared/errors';
import { own } from '@/u/shared/k_object';
import { type Definition, ship } from '../../app/ship.ts';
import { translation_data } from '../../app/texts.ts';
import { call_host_over } from './call_host.ts';
import { SeenDB } from './databases.ts';
import type { Host, Reader, Wire } from './host.ts';
import { http_client } from './http_request.ts';
import { begin_work, evaluate_in_time, look_in_time } from './in_time.ts';
import { make_call } from './make_call.ts';
import { look_up_places } from './map_services.ts';
import { hosts_in } from './reach.ts';
import { Waits } from './waiting.ts';

/** For whom and on which data the present step runs. */
export interface Run {
  host: Host;
  db: SeenDB;
  timezone: string;
  /** In which texts are made. */
  language: string;
  page_url?: string;
  waits: Waits;
}

export const make_run = (
  host: Host,
  timezone: string,
  { page_url, languages = [] }: Reader = {},
  ignores_privacy_rules = false,
): Run => ({
  host,
  db: new SeenDB(host, ignores_privacy_rules),
  timezone,
  page_url,
  waits: new Waits(),
  language: languages.map((tag) => known_language(texts, tag)).find(Boolean) ?? first_language(),
});

const texts: Record<string, Translations> = translation_data;

/** Of the step that runs. */
let current_host: Host | undefined;
let ask_service: HttpClient;

/** These run a custom workflow in its own right: all others run it as a part of theirs. */
const LATER = ['ScheduleCustom', 'TriggerCustomOnChange'];
let run_later = new Set<string>();

/** Whether a phone may start the custom workflow itself. */
export const runs_later = (event_id: string): boolean => run_later.has(event_id);

/** Makes this world the server of one app. */
export function open_app(definition: Definition, storage?: Wire): ApplicationVersion {
  run_later = new Set();
  JSON.stringify(definition, (_, value) => {
    if (LATER.includes(value?.type)) run_later.add(value.properties?.custom_event);
    return value;
  });
  const { appjson, kestro_run_derived, plugins } = ship(definition, true);
  globalThis.plugins = plugins;
  ask_service = http_client(hosts_in(JSON.stringify(definition)));
  const { _id, app_version } = appjson;
  const app = make_run_app(appjson, _id, app_version);
  register_logger({ log: (level, message, data) => current_host?.log(level, message ?? '', data) });
  look_up_places((query) => current_host?.ask_maps(query) ?? {});
  // A server may have a search engine beside the database. This one has none.
  globalThis.optional_modules = { algolia_search_engine: {} };
  plugin_loader.initialize();
  register_values();
  globalThis.kestro_run_derived = kestro_run_derived;
  set_global_lib({
    ...default_lib.get(),
    app: () => app,
    is_edit_mode: () => false,
    appname: () => _id,
    app_version: () => app_version,
    ignore_privacy_rules: () => false,
    app_language: first_language,
    get_text: (section: string, key: string, language = or_throw().app_language()) =>
      find_text((of) => own(texts, of), section, key, language),
    http_request: ask_service,
    call_host: storage && call_host_over(storage, _id),
    look_in_time,
    evaluate: evaluate_in_time,
    make_call: () => {
      throw new UnexpectedError('A call needs a run');
    },
    derived: derived.get,
    pageparam: { get: () => null, invalidate() {}, _dependency: Dependency() },
  } as Partial<LibObject> as LibObject);
  return app;
}

/**
 * Runs one step. What the lib answers for it, no other run sees; what the step does when it has heard
 * from an outside service is a part of it.
 */
export function within<T>(run: Run, fn: () => T): T {
  const { host, db, timezone, language, page_url = '', waits } = run;
  const in_own_run = <T>(promise: PromiseClass<T>): PromiseClass<T> => {
    const own = new PromiseClass<T>(undefined, promise);
    promise.callback((error, value) => within(run, () => own.make_cb()(error, value)));
    return own;
  };
  const members = {
    in_own_run,
    http_request: ((request, on_chunk) =>
      in_own_run(ask_service(request, on_chunk))) satisfies HttpClient,
    // What is unique has to be so among all things.
    db_instance: () => (or_throw().ignore_privacy_rules() ? db.whole : db),
    current_user: () => db.get(host.user_id() ?? host.known_user() ?? 'no_user'),
    current_timezone: () => timezone,
    app_language: () => language,
    location: new Location(page_url),
    // What a service has told one user is not for the next.
    make_call: ((call, asked) => {
      const { prev, properties, authentication } = asked;
      const what = dehydrate_tree({ call: call.full_name, prev, properties, authentication });
      return waits.get(JSON.stringify(what), () => make_call(call, asked));
    }) satisfies MakeCall,
  };
  const outer = current_host;
  if (!outer) begin_work();
  current_host = host;
  try {
    return extend(members, fn);
  } finally {
    current_host = outer;
  }
}
