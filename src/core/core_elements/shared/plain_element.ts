import type { ElementDefinition } from '@/lang/contracts/element_definition';

/** What holds for most types: no input, no data of its own, and sized by the newer layout. */
export const plain_element: ElementDefinition = {
  is_input: false,
  contains_group_data: false,
  add_an_invisible_div_on_the_top: false,
  initialize() {},
  uses_css_responsive: true,
  get_min_width: 0,
  can_defer_drawing: true,
};

/** The events of elements that can be pressed. */
export const press_events = ['ButtonClicked', 'ElementPressed'];

export const font_awesome = 'css/optional/font-awesome.min.css';

/** What holds for most inputs. */
export const plain_input: ElementDefinition = {
  ...plain_element,
  category: 'input forms',
  is_input: true,
  change_cursor_style_if_clickable: false,
};
