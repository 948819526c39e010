/*
 * Draws a Google map in stages, each of which waits for the one before. The initialize hook
 * prepares the node, draw_map holds back until the element is visible and the map script has
 * loaded, and build takes a map from get_map and ties the element's properties to it. From then on
 * changes reach the map through autoruns and property listeners.
 */
import { structure_fixed_aspect_ratio } from '@/core/core_elements/shared/image_css';
import type { WebHalf } from '@/lang/contracts/element_definition';
import { evaluate_property, on_property_change, pre_cache } from '@/lang/evaluation/element_eval';
import { WaitFor } from '@/u/shared/async/k_async';
import { do_add_an_invisible_div_on_the_top } from '@/web/element_types/invisible_layer';
import { load_google_map_api } from '@/web/map_script';
import { type GoogleMap, google_maps } from './maps/google';
import { type MapElement, render_markers } from './maps/markers';
import { get_map } from './maps/pool';
import {
  follow_user,
  handle_map_option_change,
  option_names,
  set_center_and_zoom,
} from './maps/view';

/** A map, which no component draws. */
export const google_map_hooks: WebHalf = {
  get_html: () => '<div></div>',
  initialize(given) {
    const instance = given as MapElement;
    const canvas = instance.drawn_node;
    if (!canvas) return;
    structure_fixed_aspect_ratio(instance, canvas);
    // The wrapper's absolute position refers to the nearest positioned ancestor, so with a static
    // canvas it would fill some outer box instead.
    if (canvas.css('position') === 'static') canvas.css('position', 'relative');
    draw_map(instance, { position: 'absolute', inset: 0, width: '100%', height: '100%' });
  },
};

/** Once the element can be seen: the script is loaded for nobody else. */
export function draw_map(instance: MapElement, wrapper_css: JQuery.PlainObject): void {
  instance.wait_for_visible_lite(() => {
    const loaded = load_google_map_api();
    if (instance.thumbnail_mode()) {
      instance.drawn_node?.css('background-color', '#E6E6E6');
      return;
    }
    WaitFor(loaded, () => {
      // The element may be gone by the time the script arrives, and nothing should be built for it
      // then.
      if (instance.destroy_started()) return;
      instance.wait_for_visible(() => instance.setTimeout(() => build(instance, wrapper_css), 1));
    });
  });
}

/**
 * Read by both pre_cache and refresh_border: a property that isn't listed here doesn't make the
 * map resize when it changes.
 */
const frame_properties = [
  'four_border_style',
  ...['', '_top', '_right', '_bottom', '_left'].flatMap((side) => [
    `border_style${side}`,
    `border_width${side}`,
  ]),
  'padding_vertical',
  'padding_horizontal',
];

function build(instance: MapElement, wrapper_css: JQuery.PlainObject): void {
  const map = get_map(instance, wrapper_css);
  if (!map) return;
  if (instance.run_mode()) follow_user(instance, map);
  else do_add_an_invisible_div_on_the_top(instance);
  pre_cache(instance, frame_properties);
  instance.autorun(() => refresh_border(instance, map));
  on_property_change(instance, option_names, (values) => handle_map_option_change(map, values));
  on_property_change(instance, 'map_type', (type) =>
    map.setMapTypeId(google_maps().MapTypeId[type]),
  );
  instance.autorun(() => render_markers(instance, map));
  instance.autorun(() => set_center_and_zoom(instance, map));
}

/** The map has another size whenever the element has, or what stands around the map. */
function refresh_border(instance: MapElement, map: GoogleMap): void {
  // The values are thrown away. Reading them, and the width and height below, inside the autorun
  // is what makes it run again when one of them changes.
  for (const name of frame_properties) evaluate_property(instance, name);
  instance.current_width();
  instance.current_height();
  google_maps().event.trigger(map, 'resize');
}
