/*
 * Supplies old_data_item from the context; in the definition its type is what CurrentDataItem's
 * trigger_type finds for the node.
 */
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import { trigger_type } from './CurrentDataItem';
import { from_context } from './utilities/from_context';

/** The changed thing as it was before. */
export const OldDataItem: DatasourcePlugin = {
  ...from_context('old_data_item'),
  get_ktype: (_get_property, node) => trigger_type(node),
  get_unique_string: () => null,
};
