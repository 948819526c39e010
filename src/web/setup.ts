/*
 * Prepares a web page for the element code that it shares with other platforms: it hands that code
 * the web layer, the hooks and the looks, and starts the listeners that the page needs. The work
 * is a list of named steps given to run_steps, with the steps shared by platforms in its middle.
 * The first import is there for its effects alone.
 */
import '@/client/realtime_db_auth';
import { ResponsiveContainer } from '@/core/core_elements/components/ResponsiveContainer';
import { set_element_hooks } from '@/core/core_elements/core_elements_utilities/element_hooks';
import {
  set_web_layer,
  type WebLayer,
} from '@/core/core_elements/core_elements_utilities/web_layer';
import { set_responsive_container } from '@/core/core_elements/legacy/responsive_v0/container';
import { register_records } from '@/core/core_elements/legacy/responsive_v0/records';
import { set_wait_looks } from '@/core/status_bar';
import { find_places_by } from '@/geolocation/client_geolocation';
import { run_steps, shared_steps } from '@/lib/setup_steps';
import { log } from '@/logger';
import { failure_of_plugin } from '@/plugins/stray_failure';
import { own } from '@/u/shared/k_object';
import { add_web_actions } from '@/web/actions';
import { web_halves } from '@/web/elements';
import { reusable_half } from '@/web/elements/reusable';
import { follow_presses, is_stray } from './clicks';
import { add_document_helpers } from './document_helpers';
import { complete_type } from './element_types';
import { set_mask_formatter } from './field_masks';
import { looks } from './looks';
import { ask_for_lost_icons } from './lost_icons';
import { ask_places } from './map_services';
import { before_plugin_element } from './plugin_headers';
import { register_modules } from './register_modules';
import { scroll_into_view } from './scrolling';
import { wait_looks } from './waits';

const layer: WebLayer = {
  half: (type) => own(web_halves, type),
  reusable_half,
  applications: looks,
  complete: complete_type,
};

/**
 * Shared element code gets these functions handed to it, so it needn't import the web modules they
 * come from.
 */
const hooks = { scroll_into_view, before_plugin_element, is_stray_click: is_stray };

/** As on a phone, they reach the app's log. */
function log_uncaught_errors(): void {
  // Files that fail to load, such as pictures, don't come here: their error events don't bubble up
  // to the window.
  addEventListener('error', ({ error }) => {
    // Without one it is a remark of the browser, or comes from a script of another site.
    if (error) log(failure_of_plugin(error) ?? error);
  });
  // Unlike above, the reason isn't checked first: a bare reject() passes on undefined.
  addEventListener('unhandledrejection', ({ reason }) => log(failure_of_plugin(reason) ?? reason));
}

export function setup(): void {
  // The error listeners stand first, to be there for what later steps throw. The call of
  // shared_steps() runs while the list is built, before any step has run, so it can't count on
  // their effects.
  run_steps([
    ['uncaught errors', log_uncaught_errors],
    ['web layer', () => set_web_layer(layer)],
    ['element hooks', () => set_element_hooks(hooks)],
    ['clicks', follow_presses],
    ['older layout', () => set_responsive_container(ResponsiveContainer)],
    ['older element types', register_records],
    ['masks', set_mask_formatter],
    ['lost icons', ask_for_lost_icons],
    ['waits', () => set_wait_looks(wait_looks)],
    ...shared_steps(),
    ['places', () => find_places_by(ask_places)],
    ['web modules', register_modules],
    ['document helpers', add_document_helpers],
    ['web actions', add_web_actions],
  ]);
}
