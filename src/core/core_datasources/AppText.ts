/*
 * Looks up one of the app's user texts by its id.
 */
import { HardcodedPlugin } from '@/constants/system_texts';
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import { or_throw } from '@/lib';

/** A text that the author translated. */
export const AppText: DatasourcePlugin = {
  field_names: { text_id: {}, information: {} },
  get_ktype: () => 'text',
  get_runmode_ktype: () => 'text',
  // Without an id there is nothing to look up, and the type's own null is the result.
  evaluate: ({ text_id }, _context, ktype) =>
    text_id ? or_throw().get_text(HardcodedPlugin.UserTexts, text_id) : ktype.get_kestro_null(),
  get_unique_string: () => null,
};
