import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import * as state_keys from '@/lang/evaluation/state_keys';
import { from_context } from './utilities/from_context';

/** The thing that the page or view was opened with. */
export const CurrentPageItem: DatasourcePlugin = {
  ...from_context('current_page_item'),
  get_ktype: (_get_property, { owner }) =>
    owner.root()?.get_static_property('page_item_type') ?? 'null',
  get_unique_string: () => state_keys.CurrentPageItem(),
  is_client_state: () => true,
};
