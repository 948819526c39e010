/*
 * Defines the bar at the top of a mobile view and the buttons that sit in it. The bar is a fixed
 * container: it can't be deleted or dragged, is always visible, and draws its children itself. A
 * button belongs to the leading or the trailing side through its app_bar_button_type, and its
 * `order` places it among the others of that side. Its generated name is worked out from those two
 * properties across the children of its parent.
 */
import { BUTTON_PROPERTIES } from '@/constants/layouts';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { Dimensions } from '@/core/property_applications/sizes';
import { Background, Border, Opacity } from '@/core/property_applications/surfaces';
import { Font, FontSpacing } from '@/core/property_applications/texts';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { start_workflow_field_names } from './core_elements_utilities/element_workflows';
import { buttonFieldNames, buttonPropertiesForName } from './shared/buttons';
import { get_default_icon } from './shared/icons';
import { plain_element, press_events } from './shared/plain_element';

/**
 * Spread into override_back_label as well, which adds a default of false; the two fields that use
 * it directly have no default here.
 */
const switch_in_style = { no_states: true, in_style: true };
/**
 * A reference to a style variable, not a colour, so the button's icon and label follow the app's
 * primary colour together.
 */
const primary_color = 'var(--color_primary_default)';

/** The top of a view. The phone shows it as the header of its navigation. */
export const AppBar: ElementDefinition = {
  ...plain_element,
  display: 'App Bar',
  category: 'containers',
  glyph_id: 'table',
  list_order: 1,
  supported_platforms: 'mobile',
  is_pseudo: true,
  is_restricted_container: true,
  always_visible: true,
  cant_delete: true,
  no_margins: true,
  not_draggable: true,
  goes_on_document: true,
  draws_own_children: true,
  added_to_container: false,
  attach_to_body: false,
  can_fit_width: true,
  can_fit_height: true,
  can_have_children: true,
  change_cursor_style_if_clickable: true,
  standard_container_layout: 'app_bar',
  // A fixed name, without a number, unlike the names of the buttons.
  generate_name: () => 'App Bar',
  field_names: {
    title_style_ios: { default: 'center', in_style: true },
    title_style_android: { default: 'left', in_style: true },
    title: { default: 'Current View Title' },
    title_color: { default: 'var(--color_text_default)', in_style: true },
    show_bottom_border: switch_in_style,
    show_back_button: switch_in_style,
    override_back_label: { default: false, ...switch_in_style },
    back_label: { default: '', in_style: true },
  },
  defaults: { width: 100, height: 100 },
  property_applications: [new Background()],
};

/** "Leading Button 2": the second on its side. */
function generate_name(button: GenericElement): string {
  // Both properties are read statically, so the name needs no running instance.
  const type_of = (element: GenericElement) => element.get_static_property('app_bar_button_type');
  const order_of = (element: GenericElement) => element.get_static_property('order');
  // Counts the buttons of the same side with a lower order. The position matters, not the value:
  // with leading orders 0 and 5, the second has one before it and becomes "Leading Button 2".
  // Trailing buttons in the same bar don't shift that number. A button without a parent finds
  // nothing before it and gets number 1.
  const before = (button.parent()?.elements().to_array() ?? []).filter(
    (other) => type_of(other) === type_of(button) && order_of(other) < order_of(button),
  );
  // Any type other than 'leading' is named as trailing.
  const side = type_of(button) === 'leading' ? 'Leading' : 'Trailing';
  return `${side} Button ${before.length + 1}`;
}

/**
 * The defaults draw neither background nor border, leaving an icon of 24 and an empty title. In
 * field_names the workflow fields are spread last, so they win over a button field of the same
 * name.
 */
export const AppBarButton: ElementDefinition = {
  ...plain_element,
  display: 'App Bar Button',
  category: 'visual elements',
  glyph_id: 'button',
  list_order: 3,
  supported_platforms: 'mobile',
  is_pseudo: true,
  can_fit_width: true,
  can_fit_height: true,
  change_cursor_style_if_clickable: true,
  events: press_events,
  styleable_properties: { icon: false },
  extra_layout_props: BUTTON_PROPERTIES,
  generate_name,
  field_names: {
    app_bar_button_type: { default: 'leading', no_states: true },
    ...buttonFieldNames(),
    ...start_workflow_field_names,
  },
  defaults: {
    width: 50,
    height: 40,
    background_style: 'none',
    border_style: 'none',
    button_gap: 8,
    title: '',
    icon: 'fa fa-square-o',
    icon_placement: 'left',
    icon_size: 24,
    icon_color: primary_color,
    button_vert_alignment: 'center',
    font_family: 'var(--font_default)',
    font_weight: '400',
    font_size: 16,
    font_color: primary_color,
    text_align: 'center',
    line_height: 1.5,
  },
  property_applications: [
    new Dimensions(),
    new Font(),
    new FontSpacing(),
    new Border(),
    new Background(),
    new ResponsiveElement(),
    new Opacity(),
  ],
  properties_for_new: {
    // A getter, so the default icon is looked up when a new button reads it and not once while the
    // module loads. It takes the place of the fixed icon in `defaults`.
    get icon() {
      return get_default_icon();
    },
  },
  properties_for_name: buttonPropertiesForName,
};
