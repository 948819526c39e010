/*
 * Carries an element's settings to a Google map and carries back what happens on it. Property
 * values become map options, and set_center_and_zoom moves the map by the element's own centre and
 * zoom or by the bounds kept in its state. In the other direction, follow_user writes the centre's
 * address, the zoom level and a cleared marker selection to that state. The events that end a move
 * reach the same listeners, so a move made by code is told like one made by hand.
 */
import { google_map_styles } from '@/core/core_elements/core_elements_utilities/element_optional_utils';
import { getCenterAndZoom } from '@/core/core_elements/shared/map_utils';
import { from_address } from '@/geolocation/k_location';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { json_parse } from '@/u/shared/k_object';
import { debounce } from '@/web/debounce';
import { type Bounds, type GoogleMap, google_maps } from './google';
import type { MapElement } from './markers';

/** A map that fits few markers would show no more than their street. */
const CLOSEST = 18;
const CLOSE = 16;
/**
 * In milliseconds.
 */
const WHILE_MOVING = 300;

export const option_names = ['allow_zoom_drag', 'map_style', 'custom_style', 'disable_zoom_scroll'];

/** What its user may do with the map, and how it looks. */
export function handle_map_option_change(
  map: GoogleMap,
  values: Record<string, AuthorValue>,
): void {
  const is_free = !!values.allow_zoom_drag;
  map.setOptions({
    styles: style_of(values),
    disableDefaultUI: !is_free,
    disableDoubleClickZoom: !is_free,
    draggable: is_free,
    scrollwheel: is_free && !values.disable_zoom_scroll,
  });
}

function style_of({ map_style, custom_style }: Record<string, AuthorValue>): unknown {
  // An empty result becomes null, so the map is given no style instead of undefined.
  if (map_style === '_custom') return json_parse(custom_style ?? '', true) ?? null;
  return (
    (Object.hasOwn(google_map_styles, map_style) && google_map_styles[map_style]?.data) || null
  );
}

/** Moves the map to where the element wants it, or to all its markers at once. */
export function set_center_and_zoom(instance: MapElement, map: GoogleMap): void {
  const { center, zoom, recenter_ui } = getCenterAndZoom(instance);
  if (recenter_ui) {
    if (center) {
      const place = { lat: center.lat, lng: center.lng };
      if (map.getCenter()) map.panTo(place);
      else map.setCenter(place);
    }
    if (typeof zoom === 'number') map.setZoom(zoom);
  } else if (!evaluate_property(instance, 'manual_setting') && !instance.draw_the_list_once) {
    const bounds: Bounds | undefined = instance.state('bounds');
    // Leaves before the flag is set, so a later call that has bounds can still fit them.
    if (!bounds) return;
    instance.draw_the_list_once = true;
    map.fitBounds(bounds);
    // A lone marker has bounds without extent, so the fit may end at 20, which becomes 16; a fit
    // at 18 stays.
    if ((map.getZoom() ?? 0) > CLOSEST) map.setZoom(CLOSE);
  }
  for (const event of ['center_changed', 'zoom_changed']) google_maps().event.trigger(map, event);
}

/** From now on the map tells where it is. */
export function follow_user(instance: MapElement, map: GoogleMap): void {
  const tell_center = debounce(
    () => {
      const center = map.getCenter();
      // The debounced call may come after the element has begun to go.
      if (!center || instance.destroy_started()) return;
      const address = from_address({ lat: center.lat(), lng: center.lng() });
      instance.state('map_center_address', address);
    },
    { wait: WHILE_MOVING },
  );
  const { event } = google_maps();
  event.addListener(map, 'click', () => instance.state('currently_selected_marker', null));
  for (const name of ['idle', 'center_changed']) event.addListener(map, name, tell_center);
  event.addListener(map, 'zoom_changed', () => instance.state('zoom_level', map.getZoom() ?? null));
  instance.on_destroy(() => tell_center.cancel());
}
