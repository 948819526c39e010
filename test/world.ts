/** A small app and its shown elements, for tests and benchmarks of the app model and of evaluation. */
import { type Definition, ship } from '../example/app/ship.ts';
import core_datasources from '../src/core/core_datasources/index.ts';
import '../src/core/core_ktypes/index.ts';
import { ElementInstance } from '../src/core/element_instance/index.ts';
import { register_values } from '../src/db/values/register_values.ts';
import type { ApplicationVersion } from '../src/lang/app/ApplicationVersion.ts';
import type { DatasourcePlugin } from '../src/lang/contracts/datasource.ts';
import type { AuthorValue } from '../src/lang/contracts/values.ts';
import type { GenericElement } from '../src/lang/elements/GenericElement.ts';
import { evaluate } from '../src/lang/evaluation/evaluator.ts';
import { make_run_app } from '../src/lang/lang.ts';
import { Locale } from '../src/lib/locale.ts';
import { set_global_lib } from '../src/lib.ts';
import * as derived from '../src/mobile/services/derived.ts';
import { own } from '../src/u/shared/k_object.ts';
import { type LibParts, lib_of } from './lib.ts';
import { MemoryDB } from './memory_db.ts';

/** A data source without properties, unless more is given. */
export const source = (
  ktype_id: string,
  evaluate: DatasourcePlugin['evaluate'],
  more?: Partial<DatasourcePlugin>,
): DatasourcePlugin => ({
  field_names: {},
  get_ktype: () => ktype_id,
  get_runmode_ktype: () => ktype_id,
  get_unique_string: () => null,
  evaluate,
  ...more,
});

interface World {
  /** Beside the runtime's own. */
  sources?: Record<string, DatasourcePlugin>;
  /** Definitions of elements and actions by prefixed name: "Element:Text". */
  definitions?: Record<string, AuthorValue>;
  /** As its author has it. */
  app?: Partial<Definition>;
  /** Other members of the lib. */
  lib?: LibParts;
  /** Told the whole app: how a server gets it. */
  serve?: (app: Definition) => void;
}

/** Installs a lib for the app and gives its model. */
export function open_world(world: World): ApplicationVersion {
  const { sources = {}, definitions = {}, lib } = world;
  const plugins = new Map(Object.entries(definitions));
  for (const [name, plugin] of Object.entries(sources)) plugins.set(`Datasource:${name}`, plugin);
  const db = new MemoryDB();
  const written = { _id: 'test-app', app_version: 'test', ...world.app };
  world.serve?.(written);
  const shipped = ship(written, true);
  globalThis.kestro_run_derived = shipped.kestro_run_derived;
  const app = make_run_app(shipped.appjson, 'test-app', 'test');
  const locale = new Locale({ posix_code: 'en_us' });
  register_values();
  set_global_lib(
    lib_of({
      app: () => app,
      db_instance: () => db,
      derived: derived.get,
      evaluate,
      get_text: (_section: string, key: string) => key.toLowerCase(),
      is_edit_mode: () => false,
      locale: () => locale,
      workflow: {
        wait_for_server: (callback: () => void) => callback(),
        wait_for_saved: (callback: () => void) => callback(),
      },
      plugin_prefixes: { datasource: 'Datasource:', element: 'Element:', action: 'Action:' },
      load_plugin: (name: string) =>
        plugins.get(name) ?? own(core_datasources, name.replace(/^Datasource:/, '')) ?? null,
      ...lib,
    }),
  );
  return app;
}

/** Shows an element within the instance of what holds it. */
export function show_element(
  element: GenericElement,
  above?: ElementInstance | null,
): ElementInstance {
  const instance = new ElementInstance(element, 'run');
  if (!above) instance.split_namespace();
  instance.register_self(above);
  return instance;
}

/** Elements by id; what an element holds stands under `elements`. */
export type StoredElements = Record<string, AuthorValue>;

const with_ids = (elements: StoredElements): StoredElements =>
  Object.fromEntries(
    Object.entries(elements).map(([id, element]) => [
      id,
      { id, type: 'Group', ...element, elements: with_ids(element.elements ?? {}) },
    ]),
  );

/** Opens a view that holds these, groups unless they name another type. */
export function open_view(
  elements: StoredElements,
  {
    definitions,
    workflows,
    custom_states,
    ...world
  }: World & Partial<Record<'workflows' | 'custom_states', StoredElements>> = {},
): ElementInstance {
  const view = { name: 'view', type: 'Page', elements, workflows, custom_states };
  const app = open_world({
    ...world,
    app: { ...world.app, mobile_views: with_ids({ view }) as Definition['mobile_views'] },
    definitions: {
      'Element:Page': { field_names: {}, can_have_children: true },
      'Element:Group': { field_names: {}, can_have_children: true },
      'Element:Text': { field_names: { text: {} } },
      ...definitions,
    },
  });
  const page = show_element(app.element('view') as GenericElement);
  page._update_visible();
  return page;
}
