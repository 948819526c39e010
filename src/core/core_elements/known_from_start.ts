import { backdrop_field_names } from './shared/backdrop';

/*
 * What one element type decides for others is known before any of them is built. When a new type
 * brings events, or fields that styles carry, they are added here: a test compares.
 */

const pressed = ['ButtonClicked', 'ElementPressed', 'OnError'];

export const events_by_type: Record<string, string[]> = {
  AppBarButton: pressed,
  Button: pressed,
  FloatingGroup: pressed,
  Group: pressed,
  GroupFocus: pressed,
  GroupWithFocus: pressed,
  GoogleMap: ['MapMarkerClicked', 'OnError'],
  Icon: pressed,
  Image: pressed,
  SectionHeader: pressed,
  VerticalListItem: pressed,
  HorizontalListItem: pressed,
  ShortList: pressed,
  ShortListItem: pressed,
  SelectableList: ['InputChanged', ...pressed],
  SelectableListItem: pressed,
  Shape: pressed,
  SwipeAction: pressed,
  Text: pressed,
  WebView: pressed,
};

/** Beside the fields of the property applications. */
export const style_fields: string[] = [
  ...Object.keys(backdrop_field_names),
  'back_label',
  'backdrop_blur',
  'backdrop_color',
  'button_gap',
  'cell_min_height_css',
  'cell_min_width_css',
  'column_gap_shortlist',
  'columns',
  'custom_style',
  'default_snap_layout',
  'default_snap_value',
  'drag_handle',
  'fixed_columns',
  'icon_color',
  'icon_placement',
  'icon_size',
  'ios_use_apple_maps',
  'map_style',
  'map_type',
  'modality',
  'override_back_label',
  'row_gap_shortlist',
  'separator_color',
  'separator_inset',
  'separator_style',
  'separator_width',
  'separators',
  'show_back_button',
  'show_bottom_border',
  'show_icon',
  'spacing_type',
  'stripes',
  'swipe_to_close',
  'tag_type',
  'title_color',
  'title_style_android',
  'title_style_ios',
];
