/*
 * Defines an alert element for web pages: its properties, default looks, sizing and the messages
 * through which it is shown. One static property, at_to_top, decides where it lives, and the two
 * predicates derived from it feed the placement members of the definition. The element starts
 * hidden, both on the page and when the editor loads.
 */
import {
  after_text_padding,
  PaddingFields,
  PaddingText,
} from '@/core/property_applications/paddings';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { Dimensions } from '@/core/property_applications/sizes';
import { Background, Border, BoxShadow, Opacity } from '@/core/property_applications/surfaces';
import { Font, FontShadow, FontSpacing } from '@/core/property_applications/texts';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { plain_element } from './shared/plain_element';

/**
 * A missing element, or one without the property, counts as standing in its place.
 */
const stands_above = (element?: GenericElement): boolean =>
  !!element?.get_static_property('at_to_top');

/**
 * The document takes the alert only if the root also has a responsive version above 0; a missing
 * root or version counts as 0. The same predicate answers not_draggable, so the alerts that go on
 * the document are exactly those that can't be dragged.
 */
const goes_on_document = (element?: GenericElement): boolean =>
  stands_above(element) && (element?.root()?.get_responsive_version() ?? 0) > 0;

/** A text that a workflow shows for a moment, in its place on a web page or above all of it. */
export const Alert: ElementDefinition = {
  ...plain_element,
  category: 'visual elements',
  glyph_id: 'alert',
  list_order: 6,
  supported_platforms: 'web',
  starts_hidden: true,
  hidden_on_editor_load: true,
  can_fit_width: true,
  can_fit_height: true,
  manual_position: false,
  change_cursor_style_if_clickable: false,
  // This asks about at_to_top alone. With it set and a responsive version of 0, the alert is
  // neither added to its container nor put on the document.
  added_to_container: (element) => !stands_above(element),
  goes_on_document,
  not_draggable: goes_on_document,
  get_messages: () => ['show_alert'],
  // Kept apart from show_alert, so that these two are not listed among the element's public
  // messages.
  get_private_messages: () => ['do_show_alert', 'position_element'],
  field_names: {
    text: { default: '...edit me...' },
    at_to_top: { no_states: true, default: false },
  },
  defaults: {
    font_color: '#947739',
    font_alignment: 'center',
    background_style: 'bgcolor',
    bgcolor: '#FFF6B2',
    border_style: 'none',
    border_width: 1,
    border_color: '#FFDFC2',
    boxshadow_style: 'none',
    padding_vertical: 10,
    padding_horizontal: 0,
    width: 200,
    height: 37,
    fixed_width: true,
  },
  property_applications: [
    new Dimensions(),
    new PaddingText(),
    new PaddingFields(after_text_padding),
    new Border(),
    new BoxShadow(),
    new Font(),
    new FontShadow(),
    new FontSpacing(),
    new Background(),
    new ResponsiveElement(),
    new Opacity(),
  ],
  properties_for_new: { fit_width: true, single_width: false, min_width_css: '96px' },
  updated_default_sizing: { width: 280, height: 48 },
};
