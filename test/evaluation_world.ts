/** Data sources over which expressions are evaluated in tests and benchmarks. */
import '../src/core/core_ktypes/index.ts';
import { DB } from '../src/db/db.ts';
import { register_values } from '../src/db/values/register_values.ts';
import type { AuthorValue, EvalContext } from '../src/lang/types.ts';
import { Locale } from '../src/lib/locale.ts';
import { type LibObject, set_global_lib } from '../src/lib.ts';

/** The definition of a source, as the plugin loader gives it. */
export interface Source {
  field_names: AuthorValue;
  get_runmode_ktype(stored: AuthorValue, context: EvalContext, properties: AuthorValue): string;
  evaluate(properties: AuthorValue, context: EvalContext): AuthorValue;
  get_unique_string?(properties: AuthorValue): string | null;
  is_client_state?(): boolean;
}

/**
 * `more` is spread last, so it can replace any default, even `evaluate`; without it the type is
 * `ktype_id` whatever the properties are.
 */
export const source = (
  ktype_id: string,
  evaluate: Source['evaluate'],
  more?: Partial<Source>,
): Source => ({ field_names: {}, get_runmode_ktype: () => ktype_id, evaluate, ...more });

const basic_sources: Record<string, Source> = {
  InjectedValue: {
    field_names: {},
    // Type and value both come from the context of the evaluation. A context without a reader for
    // the type gives 'null'; one without a reader for the value gives undefined.
    get_runmode_ktype: (_stored, { datasources }) =>
      datasources?.injected_value_ktype?.() ?? 'null',
    evaluate: (_properties, { datasources }) => datasources?.injected_value?.(),
  },
  Dehydrated: {
    field_names: { val: {}, value_id: {} },
    // The value brings its type along: { val: 5, value_id: 'number' } is 5 of type 'number' in any
    // context.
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

/** Installs a lib with the sources, to which the test may add later. */
export function open_world(sources: Record<string, Source>, lib: object = {}): void {
  // Made once per call and closed over, so that each accessor gives the same object however often
  // it is asked.
  const db = new DB();
  const app = {};
  const locale = new Locale({ posix_code: 'en_us' });
  register_values();
  set_global_lib({
    app: () => app,
    db_instance: () => db,
    get_text: (_section: string, key: string) => key.toLowerCase(),
    is_edit_mode: () => false,
    locale: () => locale,
    plugin_prefixes: { datasource: 'Datasource:' },
    load_plugin(prefixed: string) {
      const name = prefixed.replace('Datasource:', '');
      // Looked up at each call, which is why sources added to the record later are found. The
      // test's own source wins over a basic one of the same name; an unknown name gives null.
      return sources[name] ?? basic_sources[name] ?? null;
    },
    ...lib,
  } as unknown as LibObject);
}
