/** What a view stands in. */
import { colour } from '../look.ts';
import { type Elements, in_order, type Stored } from '../stored_forms.ts';

const bar_button = (app_bar_button_type: 'leading' | 'trailing', words: unknown, icon = '') => ({
  type: 'AppBarButton',
  properties: {
    app_bar_button_type,
    text: words,
    ...(icon && {
      button_type: 'label_icon',
      icon,
      icon_size: 22,
      icon_color: colour('primary'),
    }),
    button_gap: 4,
    font_size: 17,
    font_color: colour('primary'),
    fit_width: true,
    fit_height: true,
    min_height_css: '44px',
  },
});

/** What the bar offers beside the way back. */
export const offered_in_bar = (words: string) => bar_button('trailing', words);

/**
 * The bar of a view without a tab, with a button that leads back. It has the colour in which the view
 * begins, so that nothing shows through its words.
 */
export const bar = (
  leave_id: string,
  leave: unknown,
  title: unknown = '',
  icon = '',
  more: Elements = {},
  light: unknown = colour('glow'),
): Elements[string] => ({
  type: 'AppBar',
  properties: {
    title,
    title_color: colour('text'),
    title_style_android: 'center',
    background_style: 'bgcolor',
    bgcolor: light,
    show_bottom_border: false,
    show_back_button: false,
  },
  elements: { [leave_id]: bar_button('leading', leave, icon), ...more },
});

interface View {
  id: string;
  name: string;
  elements: Elements;
  properties?: Stored;
  workflows?: Record<string, Stored>;
  custom_states?: Record<string, Stored>;
}

const in_evening_light = {
  container_layout: 'column',
  element_version: 5,
  responsive_version: 1,
  backdrop_background_style: 'gradient',
  backdrop_background_gradient_direction: 'top',
  backdrop_background_gradient_from: colour('glow'),
  backdrop_background_gradient_mid: colour('background'),
  backdrop_background_gradient_to: colour('background'),
  use_gap: true,
  row_gap: 20,
};

/** A page of the web, whose address is its name. */
export const page = ({ id, name, elements, properties, ...more }: View) => ({
  id,
  name,
  type: 'Page',
  properties: {
    title: 'Reading list',
    ...in_evening_light,
    padding_top: 40,
    padding_left: 40,
    padding_right: 40,
    padding_bottom: 40,
    ...properties,
  },
  elements: in_order(elements),
  ...more,
});

/** A view of the phone. */
export const view = ({ id, name, elements, properties, ...more }: View) => ({
  id,
  name,
  type: 'Page',
  is_mobile_view: true,
  properties: {
    title: name,
    ...in_evening_light,
    padding_top: 16,
    padding_left: 20,
    padding_right: 20,
    padding_bottom: 20,
    ...properties,
  },
  elements: in_order(elements),
  ...more,
});

/** Of a view whose whole content is one list, which reaches from edge to edge. */
export const list_view = (view_type: 'vertical_list' | 'section_list') => ({
  view_type,
  padding_top: 0,
  padding_right: 0,
  padding_bottom: 0,
  padding_left: 0,
});

/** Over the content of a view, above its tabs. */
export const floating = (
  side: 'right' | 'center',
  elements: Elements,
  properties: Stored = {},
): Elements[string] => ({
  type: 'FloatingGroup',
  properties: {
    container_layout: 'row',
    background_style: 'none',
    floating_reference: 'bottom',
    floating_reference_horizontal_resp: side,
    safe_area_behavior: 'outer',
    fit_width: true,
    fit_height: true,
    min_width_css: '0px',
    min_height_css: '0px',
    margin_left: 20,
    margin_right: 20,
    margin_bottom: 16,
    ...properties,
  },
  elements,
});

export const floats = {
  boxshadow_enable: true,
  elevation_level: 'L3',
  boxshadow_color: colour('shadow'),
};

/** What whoever places a reusable element hands to it. */
export const parameter = (param_id: string, ktype_id: string) => ({
  param_id,
  param_name: param_id,
  ktype_id,
  editor_type: ktype_id === 'boolean' ? 'Checkbox' : 'DynamicValue',
});

interface Reusable extends View {
  element_type?: 'Group' | 'Sheet';
  parameters: Stored[];
}

/** Designed once, and placed wherever it is needed. */
export const reusable = ({
  element_type = 'Group',
  parameters,
  properties,
  elements,
  ...definition
}: Reusable) => ({
  type: 'CustomDefinition',
  properties: {
    element_type,
    custom_element_platform: 'mobile',
    container_layout: 'column',
    element_version: 5,
    responsive_version: 1,
    background_style: 'none',
    parameters: { ...parameters },
    ...properties,
  },
  elements: in_order(elements),
  ...definition,
});

/** Shows a reusable element, with what it asks for. */
export const placed = (
  custom_id: string,
  parameters: Stored,
  properties: Stored = {},
): Elements[string] => ({
  type: 'CustomElement',
  properties: {
    custom_id,
    fit_height: true,
    min_height_css: '0px',
    min_width_css: '0px',
    ...properties,
    ...Object.fromEntries(
      Object.entries(parameters).map(([name, value]) => [`param_${name}`, value]),
    ),
  },
});
