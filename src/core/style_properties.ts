/** The names of the properties that a named style may carry. Without a prototype: authors name them. */
const names: Record<string, true> = Object.create(null);

export function register_style_property(name: string): void {
  names[name] = true;
}

export function is_style_property(name: string): boolean {
  return name in names;
}

/** The registry itself, to be read only. */
export function get_style_properties(): Readonly<Record<string, true>> {
  return names;
}
