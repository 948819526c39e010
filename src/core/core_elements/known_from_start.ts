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
  Icon: pressed,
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
  'default_snap_layout',
  'default_snap_value',
  'drag_handle',
  'icon_color',
  'icon_placement',
  'icon_size',
  'modality',
  'override_back_label',
  'show_back_button',
  'show_bottom_border',
  'show_icon',
  'stripes',
  'swipe_to_close',
  'tag_type',
  'title_color',
  'title_style_android',
  'title_style_ios',
];
