import type { OptionSet } from '@/lang/option_sets/OptionSet';
import type { OptionValue } from '@/lang/option_sets/OptionValue';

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
