import type { ElementDefinition } from '@/lang/contracts/element_definition';

/** Serves in place of the definition of a type that nothing provides. */
export const missing_element: ElementDefinition = {
  supported_platforms: 'both',
  get_html: () => '<div>missing element</div>',
  field_names: {},
  is_visible_on_page_load: () => true,
  initialize() {},
  property_applications: [],
  add_an_invisible_div_on_the_top: false,
};
