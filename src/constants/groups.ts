/** What a reusable element may be on web pages. */
export const GROUP_TYPES = {
  Group: 'Group',
  Popup: 'Popup',
  FloatingGroup: 'Floating Group',
};

/** What a reusable element may be on mobile views. */
export const MOBILE_GROUP_TYPES = {
  Group: 'Group',
  FloatingGroup: 'Floating Group',
  Sheet: 'Sheet',
};

/** Begins the name of the property that holds a parameter; the parameter's id follows. */
export const CUSTOM_PROP_IDENTIFIER = 'param_';

/** What a placed reusable element keeps on itself instead of taking it from its definition. */
export const ON_ELEMENT_LIST = [
  'lock_in_editor',
  'is_visible',
  'top',
  'left',
  'zindex',
  'data_source',
  'custom_id',
  'greyout_color',
  'greyout_blur',
  'responsive_alignment',
  'prevent_user_from_closing_through_esc',
  'collapse_margin',
  'fixed_width',
  'min_width',
  'use_max_width',
  'max_width',
  'responsive_show',
  'responsive_show_width',
  'width',
  'height',
  'floating_reference',
  'floating_reference_horizontal',
  'unique_id',
  'floating_reference_horizontal_resp',
  'float_zindex',
  'parallax',
  'nonant_alignment',
  'vert_alignment',
  'horiz_alignment',
  'order',
  'collapse_when_hidden',
  'collapse_animation',
  'animation_type',
  'single_width',
  'min_width_css',
  'max_width_css',
  'fit_width',
  'single_height',
  'min_height_css',
  'max_height_css',
  'fit_height',
  'margin_left',
  'margin_right',
  'margin_top',
  'margin_bottom',
  'overflow_scroll',
  'safe_area_behavior',
];

const on_element = new Set(ON_ELEMENT_LIST);

export const ON_ELEMENT = {
  includes: (name: string): boolean =>
    on_element.has(name) || name.startsWith(CUSTOM_PROP_IDENTIFIER),
};
