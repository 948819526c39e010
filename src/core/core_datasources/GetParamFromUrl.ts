/*
 * Reads a query parameter, the second piece of the path or the whole path from the page's address,
 * and converts it to the chosen type. type_of works that type out from value and place, in the
 * definition and at run time alike. convert then follows the type and calls itself for the items
 * of a list.
 */
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue } from '@/lang/contracts/values';
import { S, shrink } from '@/lang/json/shrinks';
import { list_type } from '@/lang/ktype_ids';
import { or_throw } from '@/lib';
import * as logger from '@/logger';
import { on_native_app } from '@/u/shared/run_environment';

/** A value that stands in the address of a web page. A view on the phone has no address. */
export const GetParamFromUrl: DatasourcePlugin = {
  field_names: {
    parameter_name: {},
    type: { default: 'parameter' },
    value: { default: 'text' },
  },
  get_ktype: (get_property) => type_of(get_property('value'), get_property('type')),
  // Takes value and type as they are stored, under their shrunk keys and without evaluating them.
  get_runmode_ktype(stored) {
    const properties = stored[S.properties];
    return type_of(properties?.[shrink('value')], properties?.[shrink('type')]);
  },
  get_unique_string: () => null,
  is_client_state: () => true,
  evaluate({ parameter_name, type }, context, ktype) {
    if (on_native_app()) return ktype.get_kestro_null();
    if (context.__investigate_post_changed_page_url_reads) {
      const { element } = context;
      logger.warn('url data read after a change page', { parameter_name, type, element });
      // Dropping the flag makes a context warn only once.
      delete context.__investigate_post_changed_page_url_reads;
    }
    const { location, pageparam } = or_throw();
    // Registered before the three branches, so that each way of reading the address counts as
    // depending on it.
    pageparam._dependency.register();
    // With the path ['page', '12'] this is '12'.
    if (type === 'path') return convert(location.get_pieces().path?.[1], ktype);
    if (type === 'path_segment') return convert(location.get_pieces().path, ktype);
    return convert(location.get_query()[parameter_name], ktype);
  },
};

function type_of(ktype_id: string | null | undefined, place: string | null | undefined): string {
  const wanted = ktype_id ?? 'text';
  return place === 'path_segment' ? list_type(wanted) : wanted;
}

function convert(found: AuthorValue, ktype: KtypeObject): AuthorValue {
  const item_type = ktype.inner();
  if (item_type) {
    // Anything but an array becomes an empty list, not a list of one.
    const items = Array.isArray(found) ? found.map((item) => convert(item, item_type)) : [];
    return or_throw().db_instance().static_list(item_type.id(), items);
  }
  if (ktype.custom_type()) {
    // Missing or empty text isn't an id, so the database isn't asked for it.
    const is_id = typeof found === 'string' && found !== '';
    return is_id ? or_throw().db_instance().get(found) : ktype.get_kestro_null();
  }
  const option_set = ktype.option_set();
  if (!option_set) return ktype.cast(found);
  // A page that was sent the option itself has it by its name.
  return ktype.from_human(found) ?? (option_set.value(found ?? '').exists() ? found : null);
}
