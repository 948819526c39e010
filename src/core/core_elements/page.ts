/*
 * Defines the root element type that web pages and mobile views share. Much of its behaviour hangs
 * on `root_is_mobile()`: only mobile views get navigation bars, parameter states and rows in the
 * editor's panel, while a web page gets empty answers from the same methods. The rows and their
 * metadata come from the page rows module, the bars from the app bar and tab bar helpers.
 */
import { Padding, PaddingFields } from '@/core/property_applications/paddings';
import {
  ResponsiveContainer,
  RootSizing,
  ShortDimensions,
} from '@/core/property_applications/sizes';
import { Opacity } from '@/core/property_applications/surfaces';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { FieldRecord } from '@/lang/contracts/fields';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { FakeKey } from '@/u/shared/async/k_async';
import { view_metadata, view_rows } from './page_rows';
import { getAppBar } from './shared/app_bar_utils';
import { backdrop_field_names } from './shared/backdrop';
import { customParameterMessages, registerCustomParameterStates } from './shared/custom_parameters';
import { plain_element } from './shared/plain_element';
import { getPageTabBar } from './shared/tab_bar_utils';
import { holds_one_list } from './shared/view_types';

/**
 * Fields that name one of these three directly share the same object, so changing it for one field
 * would change it for the others. Entries with a default spread it into a record of their own.
 */
const fixed = { no_states: true };
const in_head = { no_states: true, in_pageservice: true };
const edit_only = { no_states: true, only_edit_mode: true };

const field_names: Record<string, FieldRecord> = {
  page_item_type: fixed,
  readable_field: fixed,
  title: { default: 'My Page' },
  native_app: fixed,
  native_app_name: { default: 'App', ...fixed },
  mobile_page: fixed,
  delete_page: fixed,
  meta_title: in_head,
  meta_description: in_head,
  meta_image: in_head,
  ...backdrop_field_names,
  stripes: { in_style: true, ...fixed },
  preset_width: { default: 'custom', in_style: false, ...fixed },
  html_header: in_head,
  new_responsive: fixed,
  responsive_version: fixed,
  element_version: { default: 0, ...fixed },
  upgrade_responsive_version: fixed,
  fixed_width: { default: false, ...fixed },
  min_width: { default: 0, ...fixed },
  backdrop_crop_responsive: fixed,
  page_folder: { optional: true, ...edit_only },
  tz_type: fixed,
  tz_static: fixed,
  tz_type_overridden: fixed,
  tz_static_overridden: fixed,
  show_safe_area: { default: true },
  show_status_bar: { default: true },
  show_app_bar: edit_only,
  show_tab_bar: { default: false, ...fixed },
  include_as_tab_item: edit_only,
  parameters: edit_only,
  view_type: { default: 'scrollable', ...fixed },
  zoom_disabled: { default: true },
};

/** The root of every page and of every mobile view. */
export const Page: ElementDefinition = {
  ...plain_element,
  can_defer_drawing: false,
  always_visible: true,
  can_have_children: true,
  attach_to_body: false,
  change_cursor_style_if_clickable: false,
  not_draggable: true,
  not_max_adjustable: true,
  field_names,
  transition_properties: { backdrop_background_style: 'background' },
  property_applications: [
    new Padding(),
    new PaddingFields({ disable_vertical_padding: true }),
    new RootSizing(),
    new ShortDimensions(),
    new ResponsiveContainer(),
    new Opacity(),
  ],

  is_restricted_container: holds_one_list,
  // A column is imposed only on a mobile view that holds one list; null leaves other roots without
  // a standard layout.
  standard_container_layout: (view) =>
    view.root_is_mobile() && holds_one_list(view) ? 'column' : null,
  get_navigation_elements(view) {
    if (!view.root_is_mobile()) return [];
    // Either bar may be absent, so the filter drops empty results. The app bar comes before the
    // tab bar when both exist.
    return [getAppBar(view), getPageTabBar(view)].filter((bar): bar is GenericElement => !!bar);
  },

  register(instance) {
    const { element } = instance;
    // Outside run mode, and on web pages, no parameter states are registered. No function for
    // reading values is passed, unlike for a placed reusable element, whose placement supplies
    // them.
    if (instance.run_mode() && element.root_is_mobile()) {
      registerCustomParameterStates(instance, element);
    }
  },
  // Nothing has to be waited for.
  can_register_workflows: FakeKey,
  add_specific_messages(messages, view) {
    // `isDefinition` marks the view as the owner of the parameters rather than a placement that
    // fills them in.
    Object.assign(messages, customParameterMessages(view, { isDefinition: true }));
  },
  // Must stay in step with `_fields_metadata` below: both test for a mobile root, so rows and
  // their metadata appear together.
  _fields: (view) => (view.root_is_mobile() ? view_rows(view) : []),
  _fields_metadata: (view) => (view.root_is_mobile() ? view_metadata() : {}),
  get_messages: () => [
    'push_page',
    'set_view_props',
    'navigate_to_tab',
    'go_back',
    'scroll_to_element',
    'show_update_app_view',
    'request_push_notification_permissions',
    'push_notification_permissions_result',
  ],
  get_private_messages: () => ['movement_in_stripe', 'child_movement', 'announce_page_event'],
};
