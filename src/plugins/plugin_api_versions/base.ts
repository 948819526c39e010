/** How plugins see the runtime. Each version of their API tells what was otherwise then. */
export interface PluginApiBehaviour {
  /** Dates reach server code as records of milliseconds. */
  fix_server_dates: boolean;
  /** Adjusts, by field name, the types that server code is told. */
  fix_server_field_types: (types: Record<string, string>) => Record<string, string>;
  /** Lists of server code are read from one place to another, not so many from one place. */
  old_server_list: boolean;
  /** What an element has beside its own fields comes as functions. */
  kestro_props_as_functions: boolean;
  /** Above 0, elements take part in the responsive layout. */
  responsive_version: number;
}

/** One version of the API. */
export interface PluginApiVersion extends Partial<PluginApiBehaviour> {
  message: string;
  changelog: readonly string[];
  /** Milliseconds since the epoch. */
  date: number;
}

/** The newest API. */
export const base: PluginApiBehaviour = {
  fix_server_dates: true,
  fix_server_field_types: (types) => types,
  old_server_list: false,
  kestro_props_as_functions: true,
  responsive_version: 1,
};
