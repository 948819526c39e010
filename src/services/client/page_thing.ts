import { get_thing_id_from_slug } from '@/core/core_ktypes/utilities/slug_utilities';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import type { Location } from '@/locations';
import { is_UUID } from '@/u/shared/ids';

/*
 * Which thing a web page is about, by its address: the second segment of the path names it by its
 * id or by its slug, else the query does.
 */

export function get_page_thing_id(location: Location): string | null {
  return (
    location.get_unique_id_in_url() ??
    get_unique_id_from_slug_in_url(location) ??
    location.get_pieces().path?.[1] ??
    id_in_query(location)
  );
}

export function get_unique_id_from_slug_in_url(location: Location): string | null {
  const slug_value = location.get_slug_in_url();
  if (!slug_value) return null;
  const { app, appname, app_version } = or_throw();
  const page = app().get_page_by_name(location.get_underlying_page());
  return get_thing_id_from_slug({
    appname: appname(),
    app_version: app_version(),
    type: page?.get_static_property('page_item_type'),
    slug_value,
  });
}

export function page_has_a_thing(location: Location): boolean {
  return !!(location.get_unique_id_in_url() ?? location.get_slug_in_url());
}

export function get_page_thing(location: Location): AuthorValue {
  const id = get_page_thing_id(location);
  return id === null ? null : or_throw().db_instance().get(id);
}

function id_in_query(location: Location): string | null {
  const id = String(location.get_query().id ?? '');
  return id.startsWith('sample:') || is_UUID(id) ? id : null;
}
