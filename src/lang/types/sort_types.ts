import appquery from '@/lang/appquery';

interface Sortable {
  display(): string | undefined | null;
  name(): string;
  json: { name(): string };
}

export function safely_retrieve_display_name(type: Sortable): string {
  const display = type.display();
  if (display) return display;
  // This plugin type was stored under its bare name before types were keyed by plugin.
  if (type.name() === 'box_file') return appquery.securable_type('box', 'box_file').display();
  return type.json.name();
}

/** Orders data types by the name that authors see, whatever its case. */
export function sort_types_fn(a: Sortable, b: Sortable): number {
  const first = safely_retrieve_display_name(a).toLowerCase();
  const second = safely_retrieve_display_name(b).toLowerCase();
  return first < second ? -1 : first > second ? 1 : 0;
}
