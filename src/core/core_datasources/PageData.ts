import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import { get_page_data_type } from '@/lang/evaluation/page_state';
import * as state_keys from '@/lang/evaluation/state_keys';
import { from_context } from './utilities/from_context';

/** A fact about the running app, its page or its device, by name. */
export const PageData: DatasourcePlugin = {
  ...from_context('page_data'),
  field_names: { name: {} },
  get_ktype: (get_property) => get_page_data_type(get_property('name')),
  get_unique_string: ({ name }) => state_keys.PageData(name),
  is_client_state: () => true,
};
