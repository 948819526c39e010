/**
 * A table whose entries are got, by their names, when they are first asked for. In the built app a module
 * runs when something of it is first used, so a definition that nobody asks for costs nothing. Go through
 * such a table by its names: a spread gets every entry. The given record becomes the table.
 */
export function on_demand<T>(
  entries: Readonly<Record<string, (name: string) => T>>,
): Record<string, T> {
  const table = entries as Record<string | symbol, unknown>;
  const got = new Set<string | symbol>();
  return new Proxy(table as Record<string, T>, {
    get(_, name) {
      if (!got.has(name) && Object.hasOwn(table, name)) {
        table[name] = entries[name as string]?.(name as string);
        got.add(name);
      }
      return table[name];
    },
    set(_, name, value) {
      table[name] = value;
      got.add(name);
      return true;
    },
  });
}

/** Adds members that are got each time when they are asked for, until they are replaced. */
export function offer_members(
  record: object,
  members: Readonly<Record<string, () => unknown>>,
): void {
  for (const [name, get] of Object.entries(members)) {
    const set = (value: unknown) => Object.defineProperty(record, name, { value, writable: true });
    Object.defineProperty(record, name, { get, set, enumerable: true, configurable: true });
  }
}

/** Another table with the same entries, in which its user may write. It gets none of them by that. */
export const own_table = <T>(table: Readonly<Record<string, T>>): Record<string, T> =>
  on_demand(Object.fromEntries(Object.keys(table).map((name) => [name, () => table[name] as T])));
