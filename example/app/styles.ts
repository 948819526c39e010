/*
 * Builds the table of styles for texts, buttons, inputs and the checkbox from the colours and
 * fonts of the app's look. Small functions lay down what a kind of element has in common and then
 * spread the properties of the single style over it, so the later value wins. States hold a
 * condition and the few properties that change while it is true.
 */
import { colour, fonts } from './look.ts';
import { type Stored, value } from './stored_forms.ts';

/**
 * Only `text` declares this as its result. Buttons and fields also carry `states`, which
 * TypeScript would refuse as an extra property in a literal of this type.
 */
type Style = { id: string; type: string; display: string; properties: Stored };

/**
 * The given properties have to come last to replace the defaults: `Text_row_` gets the title font
 * and a line height of 1.2 instead of 1.35, but keeps the weight of 400. Unlike the function of
 * the same name in the stored forms, this one makes a style, not an expression.
 */
const text = (name: string, display: string, properties: Stored): Style => ({
  id: `Text_${name}_`,
  type: 'Text',
  display,
  properties: {
    font_family: fonts.plain,
    font_weight: '400',
    font_color: colour('text'),
    line_height: 1.35,
    ...properties,
  },
});

/**
 * Leaves out the size, which each title sets for itself: 32, 26 or 18.
 */
const title = { font_family: fonts.title, line_height: 1.2 };
/**
 * `Text_left_` spreads this first and names its own colour afterwards; in the other order the soft
 * colour would win.
 */
const second = { font_size: 15, font_color: colour('soft') };
const strong = { font_weight: '600' };

/**
 * Asks `ThisElement` rather than an element by id, so one expression serves every button style.
 */
const is_pressed = value('ThisElement', {}, 'is_pressed');
/**
 * Holds while the input's value is not valid, which is when the frame of a field changes.
 */
const is_refused = value('ThisElement', {}, 'isnt_valid');

/**
 * Each style says what changes under a finger. The main and quiet buttons change their background;
 * the plain one sets background and border to `none`, so it changes the colour of its words
 * instead.
 */
const button = (name: string, display: string, properties: Stored, pressed: Stored) => ({
  id: `Button_${name}_`,
  type: 'Button',
  display,
  properties: {
    border_style: 'solid',
    border_width: 1,
    border_roundness: 26,
    font_family: fonts.plain,
    ...strong,
    font_size: 17,
    icon_size: 22,
    button_gap: 8,
    background_style: 'bgcolor',
    padding_left: 20,
    padding_right: 20,
    ...properties,
  },
  states: { 0: { name: 'pressed', condition: is_pressed, properties: pressed } },
  transitions: { background_style: { duration: 150, fn: 'ease' } },
});

/**
 * Exported so that other elements can have the same frame as the inputs. A change here reaches all
 * four field styles.
 */
export const field_frame = {
  background_style: 'bgcolor',
  bgcolor: colour('surface'),
  border_style: 'solid',
  border_width: 1,
  border_color: colour('edge'),
  border_roundness: 14,
};

/**
 * The id comes from the type alone, so there is room for one field style per type. A refused value
 * makes the border 2 wide instead of 1 and recolours it; the roundness and the background stay.
 */
const field = (type: string, display: string, properties: Stored = {}) => ({
  id: `${type}_field_`,
  type,
  display,
  properties: {
    font_family: fonts.plain,
    font_size: 17,
    font_color: colour('text'),
    placeholder_color: colour('soft'),
    ...field_frame,
    padding_left: 16,
    padding_right: 16,
    ...properties,
  },
  states: {
    0: {
      name: 'refused',
      condition: is_refused,
      properties: { border_width: 2, border_color: colour('destructive') },
    },
  },
});

/**
 * Each key repeats the id inside its style, so rename both together. The checkbox is written out
 * because it has no frame: its checked state swaps the icon and keeps the size and colour.
 */
export const styles = {
  Text_view_: text('view', 'Title of a view', { ...title, font_size: 32 }),
  Text_book_: text('book', 'Title of a book', { ...title, font_size: 26 }),
  Text_row_: text('row', 'Title in a row', { ...title, font_size: 18 }),
  Text_heading_: text('heading', 'Heading', {
    ...strong,
    font_size: 17,
    font_color: colour('primary'),
  }),
  Text_plain_: text('plain', 'Text', { font_size: 17 }),
  Text_label_: text('label', 'Label of a field', { ...strong, font_size: 15 }),
  Text_second_: text('second', 'Second line', second),
  Text_left_: text('left', 'Pages left', { ...second, ...strong, font_color: colour('alert') }),

  Button_main_: button(
    'main',
    'Main button',
    {
      bgcolor: colour('primary'),
      border_color: colour('primary'),
      font_color: colour('primary_contrast'),
      icon_color: colour('primary_contrast'),
    },
    { bgcolor: colour('pressed') },
  ),
  Button_quiet_: button(
    'quiet',
    'Quiet button',
    {
      bgcolor: colour('surface'),
      border_color: colour('edge'),
      font_color: colour('primary'),
      icon_color: colour('primary'),
    },
    { bgcolor: colour('chosen') },
  ),
  Button_plain_: button(
    'plain',
    'Words alone',
    {
      background_style: 'none',
      border_style: 'none',
      font_color: colour('primary'),
      icon_color: colour('primary'),
    },
    { font_color: colour('pressed') },
  ),

  Input_field_: field('Input', 'Field'),
  MultiLineInput_field_: field('MultiLineInput', 'Field for more', {
    padding_top: 12,
    padding_bottom: 12,
  }),
  Dropdown_field_: field('Dropdown', 'Choice'),
  DateInput_field_: field('DateInput', 'Day', {
    picker_style: 'label_and_icon',
    icon: 'phosphor calendar-blank',
    icon_placement: 'right',
    icon_size: 22,
    icon_color: colour('primary'),
    accent_color: colour('primary'),
  }),
  Checkbox_box_: {
    id: 'Checkbox_box_',
    type: 'Checkbox',
    display: 'Box',
    properties: {
      font_family: fonts.plain,
      font_size: 17,
      font_color: colour('text'),
      icon: 'phosphor square',
      icon_size: 24,
      icon_color: colour('primary'),
      checkbox_gap: 8,
    },
    states: {
      0: {
        name: 'checked',
        condition: value('ThisElement', {}, 'get_data'),
        properties: { icon: 'phosphor fill check-square' },
      },
    },
  },
};
