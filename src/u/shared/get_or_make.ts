interface Table<Key, Value> {
  get(key: Key): Value | undefined;
  set(key: Key, value: Value): unknown;
}

/** What the table has under the key; made, and kept there, when it has nothing yet. */
export function get_or_make<Key, Value>(
  table: Table<Key, Value>,
  key: Key,
  make: () => Value,
): Value {
  const known = table.get(key);
  if (known !== undefined) return known;
  const made = make();
  table.set(key, made);
  return made;
}
