import $ from 'jquery';
import { using_kestro_key } from '@/core/core_elements/shared/maps';
import { or_throw } from '@/lib';
import { log, owner_error } from '@/logger';
import { LUID } from '@/u/shared/ids';
import { is_empty } from '@/u/shared/k_object';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { type GoogleMap, google_maps } from './google';

interface Spare {
  map: GoogleMap;
  wrapper: JQuery;
}

/** Each new map costs: those of elements that went serve the next ones. */
const spares: Spare[] = [];

let has_reported = false;
let is_refused = false;

/** A map in the element's node, until the element goes. None when the page may have no more. */
export function get_map(
  instance: WebElementInstance,
  wrapper_css: JQuery.PlainObject,
): GoogleMap | undefined {
  const found = spares.pop() ?? make_map(instance);
  if (!found) return undefined;
  const { map, wrapper } = found;
  const id = `${instance.element_id()}_${LUID()}_map_wrapper_${instance.responsive_mode()}`;
  wrapper.attr('id', id).css(wrapper_css);
  instance.drawn_node?.append(wrapper);
  instance.on_destroy(() => {
    google_maps().event.clearInstanceListeners(map);
    wrapper.detach();
    spares.push(found);
  });
  return map;
}

function make_map(instance: WebElementInstance): Spare | undefined {
  if (is_refused) {
    owner_error('This page may show no more maps: the app needs a map key of its own');
    return undefined;
  }
  const wrapper = $('<div class="map-wrapper">');
  const map = new (google_maps().Map)(wrapper[0] as HTMLElement, { streetViewControl: false });
  if (using_kestro_key()) report(instance);
  return { map, wrapper };
}

/** Of the maps that use the platform's key, the platform keeps count. */
function report(instance: WebElementInstance): void {
  const { location, appname } = or_throw();
  const usage = {
    appname: appname(),
    mode: instance.edit_mode() ? 'edit' : 'run',
    first: has_reported ? 'no' : 'yes',
  };
  has_reported = true;
  location.post('server://user/m/gmap', usage, (failure, may_go_on) => {
    if (failure) log(failure);
    if (!may_go_on || is_empty(may_go_on)) is_refused = true;
  });
}
