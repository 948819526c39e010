import { backdrop_field_names } from './shared/backdrop';

/*
 * What one element type decides for others is known before any of them is built. When a new type
 * brings events, or fields that styles carry, they are added here: a test compares.
 */

const pressed = ['ButtonClicked', 'ElementPressed', 'OnError'];

export const events_by_type: Record<string, string[]> = {
  Button: pressed,
  Group: pressed,
  Icon: pressed,
  Text: pressed,
};

/** Beside the fields of the property applications. */
export const style_fields: string[] = [
  ...Object.keys(backdrop_field_names),
  'button_gap',
  'icon_color',
  'icon_placement',
  'icon_size',
  'stripes',
  'tag_type',
];
