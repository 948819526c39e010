/*
 * Gives back the typed text unchanged.
 */
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import * as state_keys from '@/lang/evaluation/state_keys';

/** A text that the author typed. */
export const ArbitraryText: DatasourcePlugin = {
  field_names: { arbitrary_text: {} },
  get_ktype: () => 'text',
  get_runmode_ktype: () => 'text',
  // A missing text becomes an empty string, not null, so what follows has a text to work with.
  evaluate: ({ arbitrary_text }) => arbitrary_text ?? '',
  get_unique_string: (properties) => state_keys.ArbitraryText(properties),
};
