/**
 * A table whose entries are got when they are first asked for. In the built app a module runs when
 * something of it is first used, so a definition that nobody asks for costs nothing. Go through such
 * a table by its names: a spread gets every entry.
 */
export function on_demand<T>(
  entries: Readonly<Record<string, () => T>>,
  table: object = {},
): Record<string, T> {
  for (const [name, get] of Object.entries(entries)) {
    const set = (value: T) => Object.defineProperty(table, name, { value, writable: true });
    Object.defineProperty(table, name, { get, set, enumerable: true, configurable: true });
  }
  return table as Record<string, T>;
}

/** Another table with the same entries, in which its user may write. It gets none of them by that. */
export const own_table = <T>(table: Readonly<Record<string, T>>): Record<string, T> =>
  on_demand(Object.fromEntries(Object.keys(table).map((name) => [name, () => table[name] as T])));
