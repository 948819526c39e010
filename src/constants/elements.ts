/** Defaults of a new web page. */
export const NEW_PAGE_DEFAULTS = {
  HEIGHT: 767,
  WIDTH: 1080,
  MIN_WIDTH_PX: 0,
  RESPONSIVE_VERSION_WHEN_NOT_DEFINED: 0,
  NEW_RESPONSIVE: true,
  FIXED_WIDTH: true,
  CONTAINER_LAYOUT: 'fixed',
};

export const NEW_MOBILE_VIEW_DEFAULTS = {
  HEIGHT: 852,
  WIDTH: 393,
  MIN_HEIGHT_PX: 852,
  DEFAULT_WIDTH: 393,
  MIN_WIDTH_PX: 0,
  NEW_RESPONSIVE: true,
  FIXED_WIDTH: true,
  CONTAINER_LAYOUT: 'column',
};

export const LATEST_RESPONSIVE_VERSION = 1;
export const LATEST_ELEMENT_VERSION = 5;

/** From here on a font is a family and a weight; before, one face. */
export const FONT_FAMILY_VERSION = 1;
/** From here on padding has four sides; before, a horizontal and a vertical one. */
export const PADDING_VERSION = 2;
export const PLACEHOLDER_COLOR_VERSION = 3;
/** From here on an element's own value beats its style's. */
export const VERSION_STYLE_OVERRIDES = 4;
/** What older elements may override, where the field allows it. */
export const OLD_VERSION_OVERRIDE_PROPERTIES = [
  'padding_top',
  'padding_bottom',
  'padding_left',
  'padding_right',
];
export const NEW_BUTTON_VERSION = 5;

/** Stands for a property whose value can change while the app runs. */
export const NOT_STATIC_PROP: unique symbol = Symbol('not static');
/** Written into an element's state, it makes readers of that state wait. */
export const STATE_NOT_READY = { state_not_ready: true };

export const ELEMENT_TYPE_TO_NAME = {
  Text: 'Text',
  Button: 'Button',
  Icon: 'Icon',
  Link: 'Link',
  Image: 'Image',
  Shape: 'Shape',
  Alert: 'Alert',
  Video: 'Video',
  HTML: 'HTML',
  GoogleMap: 'Map',
  PoweredByKestro: 'Built on Kestro',
  Group: 'Group',
  RepeatingGroup: 'Repeating Group',
  Popup: 'Popup',
  FloatingGroup: 'Floating Group',
  GroupFocus: 'Group Focus',
  Table: 'Table',
  Input: 'Input',
  MultiLineInput: 'Multiline Input',
  Checkbox: 'Checkbox',
  Dropdown: 'Dropdown',
  AutocompleteDropdown: 'Searchbox',
  RadioButtons: 'Radio Buttons',
  SliderInput: 'Slider Input',
  DateInput: 'Date/Time Picker',
  PictureInput: 'Picture Uploader',
  FileInput: 'File Uploader',
  'slickcarousel-Carousel': 'Slideshow',
  'chartjs-LineBarChart': 'Line/Bar Chart',
};

/** Types whose elements belong to the whole app instead of one view. */
export const GLOBAL_ELEMENTS = ['TabBar'];

/** Joins the id of a repeating element and the rest of the id of one of its cells. */
export const GROUP_ITEM_IDENTIFIER = '_group_item_';
