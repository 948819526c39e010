/** A small app and its shown elements, for tests and benchmarks of the app model and of evaluation. */
import { type Definition, ship } from '../example/app/ship.ts';
import '../src/core/core_ktypes/index.ts';
import { DB } from '../src/db/db.ts';
import { register_values } from '../src/db/values/register_values.ts';
import type { ApplicationVersion } from '../src/lang/app/ApplicationVersion.ts';
import type { EvalContext } from '../src/lang/contracts/context.ts';
import type { AuthorValue } from '../src/lang/contracts/values.ts';
import type { GenericElement } from '../src/lang/elements/GenericElement.ts';
import type { Instance } from '../src/lang/evaluation/instance.ts';
import { get_basic_datasources } from '../src/lang/evaluation/page_state.ts';
import { make_run_app } from '../src/lang/lang.ts';
import { Locale } from '../src/lib/locale.ts';
import { set_global_lib } from '../src/lib.ts';
import * as derived from '../src/mobile/services/derived.ts';
import { Box } from '../src/u/shared/async/autorun.ts';
import { Random } from '../src/u/shared/ids.ts';

/** The definition of a source, as the plugin loader gives it. */
export interface Source {
  field_names: AuthorValue;
  /** As the app's author sees it. */
  get_ktype?(): string;
  get_runmode_ktype(stored: AuthorValue, context: EvalContext, properties: AuthorValue): string;
  evaluate(properties: AuthorValue, context: EvalContext): AuthorValue;
  get_unique_string?(properties: AuthorValue): string | null;
  is_client_state?(): boolean;
}

export const source = (
  ktype_id: string,
  evaluate: Source['evaluate'],
  more?: Partial<Source>,
): Source => {
  const get_ktype = () => ktype_id;
  return { field_names: {}, get_ktype, get_runmode_ktype: get_ktype, evaluate, ...more };
};

const basic_sources: Record<string, Source> = {
  InjectedValue: {
    field_names: {},
    get_runmode_ktype: (_stored, { datasources }) =>
      datasources?.injected_value_ktype?.() ?? 'null',
    evaluate: (_properties, { datasources }) => datasources?.injected_value?.(),
  },
  Dehydrated: {
    field_names: { val: {}, value_id: {} },
    get_runmode_ktype: (_stored, _context, { value_id }) => value_id,
    evaluate: ({ val }) => val,
  },
  PageData: {
    field_names: { name: {} },
    get_runmode_ktype: (_stored, { datasources }, properties) =>
      datasources?.page_data_ktype?.(properties) ?? 'null',
    evaluate: (properties, context) => context.datasources?.page_data?.(properties, context),
  },
};

interface World {
  sources?: Record<string, Source>;
  /** Definitions of elements and actions by prefixed name: "Element:Text". */
  definitions?: Record<string, AuthorValue>;
  /** As its author has it. */
  app?: Partial<Definition>;
  /** Other members of the lib. */
  lib?: object;
}

/** Installs a lib for the app and gives its model. */
export function open_world(world: World): ApplicationVersion {
  const { sources = {}, definitions = {}, lib } = world;
  const plugins = new Map(Object.entries(definitions));
  for (const [name, plugin] of Object.entries({ ...basic_sources, ...sources })) {
    plugins.set(`Datasource:${name}`, plugin);
  }
  const db = new DB();
  const shipped = ship({ _id: 'test-app', app_version: 'test', ...world.app });
  globalThis.kestro_run_derived = shipped.kestro_run_derived;
  const app = make_run_app(shipped.appjson, 'test-app', 'test');
  const locale = new Locale({ posix_code: 'en_us' });
  register_values();
  set_global_lib({
    app: () => app,
    db_instance: () => db,
    derived: derived.get,
    get_text: (_section: string, key: string) => key.toLowerCase(),
    is_edit_mode: () => false,
    locale: () => locale,
    workflow: {},
    plugin_prefixes: { datasource: 'Datasource:', element: 'Element:', action: 'Action:' },
    load_plugin: (name: string) => plugins.get(name) ?? null,
    ...lib,
  } as never);
  return app;
}

/** Shows an element as far as evaluation is concerned. */
export class FakeInstance implements Instance {
  readonly element: GenericElement;
  readonly errors: [name: string, error: Error][] = [];
  _watchers: Instance['_watchers'] = Object.create(null);
  _created_watchers: Instance['_created_watchers'] = Object.create(null);
  evaluating_visibility = false;
  private readonly above: FakeInstance | null;
  private readonly states = new Map<string, Box<AuthorValue>>();
  private readonly context: EvalContext;
  private cleanups: (() => void)[] | null = [];

  constructor(element: GenericElement, above: FakeInstance | null = null) {
    this.element = element;
    this.above = above;
    const root = element.root();
    this.context = {
      element: this,
      random_seed: 5,
      ...(root && { datasources: get_basic_datasources(root) }),
    };
  }
  parent = () => this.above;
  root_instance = (): FakeInstance => this.above?.root_instance() ?? this;
  find_instance_by_id = (id: string) => (this.element.id() === id ? this : null);
  run_mode = () => true;
  edit_mode = () => false;
  responsive_mode = () => false;
  reusable_edit_mode = () => false;

  is_destroyed = () => !this.cleanups;
  on_destroy(fn: () => void): void {
    if (this.cleanups) this.cleanups.push(fn);
    else fn();
  }
  destroy(): void {
    for (const fn of this.cleanups ?? []) fn();
    this.cleanups = null;
    this._watchers = undefined;
  }

  prop_eval_context(fresh?: boolean): EvalContext {
    if (fresh) this.context.random_generator = new Random(this.context.random_seed as number);
    return this.context;
  }
  on_run_eval_error(name: string, error: unknown): void {
    this.errors.push([name, error as Error]);
  }
  get_static_property(name: string, only_static?: boolean): AuthorValue {
    return this.element.get_styleable_static_property(name, only_static);
  }
  /** Given a value, sets the state. */
  state(name: string, value?: AuthorValue): AuthorValue {
    const box = this.states.get(name) ?? Box<AuthorValue>(null);
    this.states.set(name, box);
    return value === undefined ? box() : box.set(value);
  }
  _dimension_box = (name: string) => this.state(name);
}
