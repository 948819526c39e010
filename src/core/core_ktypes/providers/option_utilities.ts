import { KESTRO_RESERVED_KEYS, PROTECTED_KEYS } from '@/constants/app_json';
import type { OptionAttribute } from '@/lang/option_sets/OptionAttribute';
import type { OptionSet } from '@/lang/option_sets/OptionSet';
import type { OptionValue } from '@/lang/option_sets/OptionValue';
import { create_sort_function } from '@/u/shared/compare';

export { sort_types_fn } from '@/lang/types/sort_types';

/** By the names that authors see, whatever their case. */
export const sort_attributes_fn = create_sort_function((attribute: OptionAttribute) =>
  (attribute.display() ?? attribute.name()).toLowerCase(),
);

/** Orders options as their author did. */
export const sort_options_fn = (a: OptionValue, b: OptionValue): number =>
  (a.sort_factor() ?? 0) - (b.sort_factor() ?? 0);

/** The names of the options that can be chosen, in their order. */
export const option_names = (option_set: OptionSet): string[] =>
  option_set
    .values()
    .filter((option) => !option.deleted())
    .sort(sort_options_fn)
    .map((option) => option.name());

interface Taken {
  reserved?: readonly string[];
  exists?: (id: string) => boolean;
}

/** A key of the definition made from a text, and a number where that is taken: "Type" gives "type0". */
export function get_safe_id(
  text: string,
  { reserved = [], exists = () => false }: Taken = {},
): string {
  const plain = text.replace(/[^A-Za-z0-9]/g, '_').toLowerCase();
  const base = /^\d+$/.test(plain) ? `${plain}_` : plain;
  const is_taken = (id: string) =>
    PROTECTED_KEYS.has(id) || KESTRO_RESERVED_KEYS.has(id) || reserved.includes(id) || exists(id);
  let id = base;
  for (let number = 0; is_taken(id); number++) id = base + number;
  return id;
}
