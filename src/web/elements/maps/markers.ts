/*
 * Keeps the markers on a map in step with the element's state, either a keyed list or one single
 * marker. `render_markers` compares what should be shown with the instance's map of remove
 * functions, and `add_marker` builds each new marker and returns the function that undoes it. That
 * function is the only handle kept, so a marker leaves the map by calling it. Clicks write the
 * selection to the instance's state, and the markers that can compare themselves with it follow it
 * from there.
 */
import { run_element_workflow } from '@/core/core_elements/core_elements_utilities/element_workflows';
import { optimize_image } from '@/core/core_elements/shared/image_utils';
import {
  CUSTOM_IMAGE_MARKER_SIZE,
  getBackupCenter,
  getLocation,
  type ProcessedMarker,
  type ProcessedMarkers,
} from '@/core/core_elements/shared/map_utils';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { or_throw } from '@/lib';
import { is_test } from '@/shared/special_apps';
import { autorun, autorun_top } from '@/u/shared/async/autorun';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { type GoogleMap, google_maps, type LatLng } from './google';

/** Takes a marker from the map. */
type Remove = () => void;

export interface MapElement extends WebElementInstance {
  /** By the keys of the markers. */
  currently_displayed_markers?: Map<string, Remove>;
  draw_the_list_once?: boolean;
}

/**
 * Serves both as the value of `marker_type` and as the key under which the lone marker is stored.
 */
const SINGLE = 'single';

/** Puts the element's markers on the map. Those that stay are not touched. */
export function render_markers(instance: MapElement, map: GoogleMap): void {
  const displayed = displayed_markers(instance);
  const remove_all_but = (kept: ProcessedMarkers) => {
    for (const [key, remove] of displayed) {
      if (Object.hasOwn(kept, key)) continue;
      remove();
      displayed.delete(key);
    }
  };
  // It outlives the present computation.
  const add = (marker: Shown, drops = false) =>
    autorun_top(() => add_marker(instance, map, marker, drops));
  const read = (name: string) => evaluate_property(instance, name);
  const type = read('marker_type');
  // In the editor a list falls through to the code below, which draws one example marker in its
  // place.
  if (type === 'list' && instance.run_mode()) {
    const markers: ProcessedMarkers = instance.state('processed_markers') ?? {};
    // With a and b on the map and b and c wanted, a is removed, b stays as it is and c is added
    // below.
    remove_all_but(markers);
    const bounds = new (google_maps().LatLngBounds)();
    for (const [key, marker] of Object.entries(markers)) {
      // Comes before the check for new keys, because the bounds must also cover markers that are
      // already displayed.
      bounds.extend(point(marker.position));
      if (!displayed.has(key)) displayed.set(key, add(marker));
    }
    instance.state('bounds', bounds);
    return;
  }
  // Outside the list nothing is compared: even an unchanged marker is removed and drawn again,
  // which is how a new position or icon gets through.
  remove_all_but({});
  if (type === 'none') return;
  const has_icon =
    type === SINGLE
      ? read('use_customized_marker_icon')
      : read('use_customized_marker_icon_for_list') === 'upload';
  const icon = has_icon ? read('custom_marker_icon') : undefined;
  const found = type === SINGLE ? getLocation(instance.state('marker_data')) : undefined;
  // Without a location, run mode shows no marker, while the editor puts an example at the backup
  // centre and lets it drop.
  const is_example = !found && !instance.run_mode();
  const position = found ?? (is_example ? getBackupCenter(true) : undefined);
  if (position) displayed.set(SINGLE, add({ position, icon }, is_example));
}

/** The map serves another element once this one has gone, so its markers go with it. */
function displayed_markers(instance: MapElement): Map<string, Remove> {
  // The map and its destroy handler are made together, once per instance. The handler reads the
  // same map that `render_markers` changes, so it finds whatever is displayed at the end.
  if (!instance.currently_displayed_markers) {
    const markers = new Map<string, Remove>();
    instance.currently_displayed_markers = markers;
    instance.on_destroy(() => {
      for (const remove of markers.values()) remove();
    });
  }
  return instance.currently_displayed_markers;
}

const point = ({ lat, lng }: LatLng): LatLng => ({ lat, lng });

const picture = (address: string) => {
  const side = CUSTOM_IMAGE_MARKER_SIZE;
  return {
    url: optimize_image(address, side, side),
    scaledSize: new (google_maps().Size)(side, side),
  };
};

/**
 * Only the position is required: the single marker brings at most an icon besides, so it gets no
 * caption and a click on it selects nothing.
 */
type Shown = Pick<ProcessedMarker, 'position'> & Partial<ProcessedMarker>;

function add_marker(instance: MapElement, map: GoogleMap, shown: Shown, drops: boolean): Remove {
  const { Marker, Animation, event } = google_maps();
  const { position, icon, selected_icon, title, kestro_object, kestro_marker_equals } = shown;
  const marker = new Marker({
    map,
    position: point(position),
    ...(icon && { icon: picture(icon) }),
    ...(drops && !is_test(or_throw().appname()) && { animation: Animation.DROP }),
  });
  const caption = title ? add_caption(instance, map, marker, title) : undefined;

  // Runs at once and again whenever the selection changes. An unset selection becomes null and is
  // not passed to `kestro_marker_equals`.
  const following = kestro_marker_equals
    ? autorun(() => {
        const selected: AuthorValue = instance.state('currently_selected_marker') ?? null;
        const is_selected = selected !== null && kestro_marker_equals(selected);
        // Without a `selected_icon` the icon set at creation stays. With one, a deselected marker
        // that has no icon of its own gets null, the default pin.
        if (selected_icon) {
          const address = is_selected ? selected_icon : icon;
          marker.setIcon(address ? picture(address) : null);
        }
        caption?.follow(is_selected);
      })
    : undefined;
  event.addListener(marker, 'click', () => {
    // The selection is written before the workflow starts, so that the workflow can already read
    // it.
    if (kestro_object !== undefined) instance.state('currently_selected_marker', kestro_object);
    caption?.open();
    run_element_workflow(instance, 'MapMarkerClicked');
  });
  const remove = () => {
    // Stopped first, since a later change of the selection would otherwise open the caption of a
    // removed marker again.
    following?.destroy();
    event.clearInstanceListeners(marker);
    caption?.close();
    marker.setMap(null);
  };
  return remove;
}

/** A window beside the marker, with a text that may come from users. */
function add_caption(instance: MapElement, map: GoogleMap, marker: object, title: string) {
  const content = document.createElement('div');
  content.className = 'infowindow-content';
  // Set as text, so markup in a title is displayed and not interpreted.
  content.textContent = title;
  Object.assign(content.style, { padding: '3px', fontFamily: 'Lato', color: 'rgb(39, 39, 39)' });
  const info = new (google_maps().InfoWindow)({ content });
  const open = () => info.open(map, marker as never);
  const shows = evaluate_property(instance, 'show_info_window');
  if (shows === 'always') open();
  return {
    open,
    close: () => info.close(),
    follow(is_selected: boolean) {
      // With 'on_click' and autoclose, selecting B after A closes A's window and opens B's. With
      // 'always', A's stays open.
      if (is_selected) open();
      else if (shows === 'on_click' && evaluate_property(instance, 'autoclose')) info.close();
    },
  };
}
