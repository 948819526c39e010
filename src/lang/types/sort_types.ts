import { or_throw } from '@/lib';
import { create_sort_function } from '@/u/shared/compare';

interface Sortable {
  display(): string | undefined | null;
  name(): string;
  json: { name(): string };
}

export function safely_retrieve_display_name(type: Sortable): string {
  const display = type.display();
  if (display) return display;
  // This plugin type was stored under its bare name before types were keyed by plugin.
  if (type.name() === 'box_file') {
    return or_throw().app().securable_type('box', 'box_file').display();
  }
  return type.json.name();
}

/** Orders data types by the name that authors see, whatever its case. */
export const sort_types_fn = create_sort_function((type: Sortable) =>
  safely_retrieve_display_name(type).toLowerCase(),
);
