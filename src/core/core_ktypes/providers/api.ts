import type { KtypeProvider } from '@/lang/contracts/ktype';
import { api_type_inner } from '@/lang/ktype_ids';
import { get_ktype_ids } from '@/services';
import { get_plugin } from '@/services/shared/plugin_getter';

/** The data types of installed plugins and outside services: "plugin.type", dots in the type. */
const api: KtypeProvider = {
  get(rest) {
    const [plugin_id = '', ...name] = rest.split('.');
    return get_plugin(plugin_id)?.get_ktype(name.join('.'));
  },
  list: () => get_ktype_ids().map(api_type_inner),
  display: () => 'external data',
};
export default api;
