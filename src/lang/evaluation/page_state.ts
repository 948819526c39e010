import type { DataSources } from '@/lang/contracts/context';
import type { AuthorValue } from '@/lang/contracts/values';
import type { Root } from '@/lang/elements/Root';
import { or_throw } from '@/lib';
import { get_page_data, get_page_data_type } from './page_data';

// Few first views ask for any of them.
export {
  get_all_data_names,
  get_page_data,
  get_page_data_names,
  get_page_data_ready_key,
  get_page_data_type,
  input_focused,
  page_current_scroll_position,
  page_width,
} from './page_data';

/** What every evaluation starts with; `extra` replaces the sources of the same name. */
export function get_basic_datasources(
  root: Pick<Root, 'is_api' | 'get_static_property'>,
  extra?: DataSources,
): DataSources {
  const basic: DataSources = {
    current_user,
    page_data: (properties, context = {}) => get_page_data(properties?.name, context),
    page_data_ktype: (properties) => get_page_data_type(properties?.name),
  };
  if (!root.is_api()) {
    basic.current_page_item = () => or_throw().pageparam.get();
    basic.current_page_item_ktype = () => root.get_static_property('page_item_type') ?? 'null';
  }
  return Object.assign(basic, extra);
}

/** Since runtime version 23 the user is a thing of the database like any other. */
function current_user(): AuthorValue {
  const lib = or_throw();
  const user = lib.current_user();
  return lib.kestro_version() >= 23 ? lib.db_instance().get(user._id()) : user;
}
