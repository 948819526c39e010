/*
 * Defines the map element and keeps its running state. On registering, follow_data decides which
 * markers are shown and follow_settings which centre and zoom are asked for; each uses the
 * element's own properties until a message brings others. An autorun then turns the computed
 * centre and zoom into the states map_center_address and zoom_level, which the element's messages
 * read. The flag draw_the_list_once is lowered on registering, on each marker data message and
 * when the element's own settings are put anew.
 */
import type { ElementInstance } from '@/core/element_instance';
import { after_padding, Padding, PaddingFields } from '@/core/property_applications/paddings';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { Dimensions } from '@/core/property_applications/sizes';
import { Border, BoxShadow, Opacity } from '@/core/property_applications/surfaces';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { is_record, json_parse } from '@/u/shared/k_object';
import { injects_into } from './shared/injected_value';
import { follow_markers } from './shared/map_markers';
import { DEFAULT_ZOOM, getCenterAndZoom, type MapInstance } from './shared/map_utils';
import { plain_element } from './shared/plain_element';
import { state_message } from './shared/state_message';

const fixed = { no_states: true };
const styled = { in_style: true };

/**
 * Gives the text 'null', not a null value, while no marker type is set.
 */
const marker_type = (element: GenericElement): string =>
  element.get_static_property('marker_data_type') ?? 'null';

/**
 * The one list of states: get_states takes its names from here and get_state_value its types. A
 * function stands where the type depends on the element.
 */
const state_types = new Map<string, string | ((element: GenericElement) => string)>([
  ['currently_selected_marker', marker_type],
  ['map_center_address', 'geographic_address'],
  ['zoom_level', 'number'],
]);

/**
 * The reader is a function expression because it needs the message as its this; an arrow function
 * would not receive it.
 */
const read_state = (description: string, ret_ktype: string, name: string): MessageSpec =>
  state_message(description, ret_ktype, function (instance?: ElementInstance) {
    // Without an instance, or with an empty state, the typed null is returned. A zoom level of 0
    // still gets through, as ?? passes over null and undefined only.
    return instance?.state(name) ?? this.ret_ktype_null();
  });

function register(instance: MapInstance): void {
  instance.draw_the_list_once = false;
  // Outside run mode no state is filled and no message is listened to.
  if (!instance.run_mode()) return;
  follow_data(instance);
  follow_settings(instance);
  follow_markers(instance);
  instance.autorun(() => {
    const { center, zoom, recenter_ui } = getCenterAndZoom(instance);
    // Where the user has moved the map, the map itself tells.
    const fill = (name: string, value: AuthorValue) => {
      // Overwrites only when the map is to be recentred or the state is still empty. If the user
      // has zoomed to 12 and 9 is computed, 12 stays unless recenter_ui is set.
      if (recenter_ui || instance.state(name) == null) instance.state(name, value);
    };
    fill('map_center_address', center ?? null);
    fill('zoom_level', zoom ?? null);
  });
  instance.on_message('set_marker_selection', (marker) =>
    instance.state('currently_selected_marker', marker ?? null),
  );
}

/** The markers come from the data source until a workflow displays others. */
function follow_data(instance: MapInstance): void {
  // Kept apart from the data itself, so that a workflow can display an empty list: given null, the
  // map shows no markers instead of falling back to the data source.
  const IS_GIVEN = 'datasource_changed_by_workflow_action';
  instance.state('marker_data', () =>
    instance.state(IS_GIVEN)
      ? instance.state('given_marker_data')
      : (evaluate_property(instance, 'data_source') ?? null),
  );
  // The data is stored before the flag is raised; the other way round, marker_data could briefly
  // yield what an earlier message had left.
  instance.on_message('set_marker_data', (data) => {
    instance.draw_the_list_once = false;
    instance.state('given_marker_data', data ?? null);
    instance.state(IS_GIVEN, true);
  });
  // Only the flag is lowered. The given data remains but is not read again until set_marker_data
  // has replaced it.
  instance.on_message('clear_marker_data', () => {
    instance.draw_the_list_once = false;
    instance.state(IS_GIVEN, false);
  });
}

/** Centre and zoom are those of the element until a workflow fixes others. */
function follow_settings(instance: MapInstance): void {
  const put = (settings: Record<string, AuthorValue>) => {
    // Who reads it moves the map back, also when the setting is the same as before.
    instance.state('manual_setting', null);
    // A name absent from the settings is written as null, so a message that brings only
    // initial_zoom also clears the centre.
    for (const name of ['manual_setting', 'initial_zoom', 'center']) {
      instance.state(name, settings[name] ?? null);
    }
  };
  instance.state('use_evaled_props', true);
  instance.autorun(() => {
    // While a workflow has fixed the settings, the element's properties are not even read. Since
    // the flag is read inside the autorun, raising it again puts the element's own values back.
    if (!instance.state('use_evaled_props')) return;
    const read = (name: string) => evaluate_property(instance, name);
    const settings = {
      manual_setting: read('manual_setting'),
      initial_zoom: read('initial_zoom'),
      center: read('center'),
    };
    instance.draw_the_list_once = false;
    put(settings);
  });
  instance.on_message('map_adjust_zoom', (settings) => {
    // Only the value true fixes the settings; a message without settings, or with any other value,
    // returns the map to the element's own.
    const is_fixed = settings?.manual_setting === true;
    // Lowered before put, so that the autorun cannot write the element's values over the fixed
    // ones.
    instance.state('use_evaled_props', !is_fixed);
    if (is_fixed) put(settings);
  });
}

export const GoogleMap: ElementDefinition = {
  ...plain_element,
  display: 'Map',
  category: 'visual elements',
  glyph_id: 'map',
  list_order: 9,
  supported_platforms: 'both',
  can_fix_aspect_ratio: true,
  change_cursor_style_if_clickable: false,
  add_an_invisible_div_on_the_top: true,
  events: ['MapMarkerClicked'],
  field_names: {
    marker_type: { default: 'single', ...fixed },
    marker_data_type: fixed,
    data_source: fixed,
    location_field: fixed,
    show_info_window: { default: 'no', ...fixed },
    marker_caption_expression: {},
    autoclose: fixed,
    map_type: { default: 'ROADMAP', ...fixed, ...styled },
    map_style: { default: 'normal', ...styled },
    custom_style: styled,
    allow_zoom_drag: { default: true },
    disable_zoom_scroll: { default: false, ...fixed },
    manual_setting: { default: false, ...fixed },
    center: fixed,
    initial_zoom: { default: DEFAULT_ZOOM, ...fixed },
    use_customized_marker_icon: { default: false, ...fixed },
    use_customized_marker_icon_for_list: { default: 'no', ...fixed },
    custom_marker_icon: fixed,
    custom_marker_field: fixed,
    custom_selected_icon: { default: 'no', ...fixed },
    custom_selected_icon_image: fixed,
    custom_selected_icon_field: fixed,
    keep_proportion_resize: fixed,
    ios_use_apple_maps: { default: false, ...fixed, ...styled },
  },
  defaults: { width: 450, height: 350, collapse_margin: 500 },
  property_applications: [
    new Dimensions(),
    new Border(),
    new BoxShadow(),
    new Padding(),
    new PaddingFields(after_padding),
    new ResponsiveElement(),
    new Opacity(),
  ],
  properties_for_mobile: { min_width_css: '0px' },
  updated_default_sizing: { height: 320 },

  get_states: () => [...state_types.keys()],
  get_messages: () => [
    'set_marker_data',
    'clear_marker_data',
    'map_adjust_zoom',
    'set_marker_selection',
  ],
  // A state that is not in state_types has no type and gives undefined.
  get_state_value(element, state) {
    const type = state_types.get(state);
    return typeof type === 'function' ? type(element) : type;
  },
  get_injected_ktype: marker_type,
  get_injected_display: () => 'Current marker',
  use_injected_datasource: injects_into('marker_caption_expression'),
  add_specific_messages(messages, element) {
    // Without a marker type there is nothing to declare as the message's result, so the current
    // marker is not offered; the centre and zoom messages are added regardless.
    const type = element.get_static_property('marker_data_type');
    if (type) {
      messages.get_currently_selected_marker = read_state(
        "'s current marker",
        type,
        'currently_selected_marker',
      );
    }
    messages.get_map_center_address = read_state(
      "'s center address",
      'geographic_address',
      'map_center_address',
    );
    messages.get_zoom_level = read_state("'s zoom level", 'number', 'zoom_level');
  },
  check_for_errors(element, report) {
    const style = element.get_static_property('custom_style');
    const is_custom = element.get_static_property('map_style') === '_custom';
    // Text left in custom_style is ignored once another map style is chosen, and an empty one is
    // accepted. What remains must parse to a record, so a bare number such as 5 is reported.
    if (!is_custom || !style || is_record(json_parse(style, true))) return;
    report(`${element.display()}: the custom style cannot be parsed as a JSON object`);
  },
  register,
};
