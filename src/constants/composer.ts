/** How the editor's composer takes literals of a type. */
export const COMPOSER_INPUT_TYPES = {
  REAL_TIME_SEARCH: 'real_time_search',
  BOOLEAN: 'boolean',
  NUMBER: 'number',
  INTEGER: 'integer',
  TEXT: 'text',
  KEY_COMBINATION: 'key_combination',
  GEOGRAPHIC_ADDRESS: 'geographic_address',
  ENUMERATED: 'enumerated',
} as const;

export const COMPOSER_INPUT_TYPES_WITH_TYPEAHEAD: ReadonlySet<string> = new Set([
  COMPOSER_INPUT_TYPES.REAL_TIME_SEARCH,
  COMPOSER_INPUT_TYPES.BOOLEAN,
  COMPOSER_INPUT_TYPES.NUMBER,
  COMPOSER_INPUT_TYPES.INTEGER,
  COMPOSER_INPUT_TYPES.TEXT,
]);

export const FINITE_OPTION_INPUT_TYPES: ReadonlySet<string> = new Set([
  COMPOSER_INPUT_TYPES.ENUMERATED,
  COMPOSER_INPUT_TYPES.REAL_TIME_SEARCH,
]);

/** Pixels. */
export const ICON_DYNAMIC_DATA_BTN_WIDTH = 32;

export const RELEASED_COMPOSERS: readonly string[] = ['Checkbox', 'TextBox', 'MultilineTextBox'];

export const DEEP_COMPOSERS: readonly string[] = [
  'Checkbox',
  'TextBox',
  'MultilineTextBox',
  'NumberBox',
  'DateBox',
  'GeographicBox',
].filter((composer) => RELEASED_COMPOSERS.includes(composer));
