/*
 * Defines the element that shows an author's markup on web pages, either inline or in an iframe.
 * The static property useiframe decides between them, and through is_inline it also decides
 * whether the element can fit its width and height to its content.
 */
import { after_padding, Padding, PaddingFields } from '@/core/property_applications/paddings';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { Dimensions } from '@/core/property_applications/sizes';
import { Border, BoxShadow, Opacity } from '@/core/property_applications/surfaces';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { plain_element } from './shared/plain_element';

/**
 * An unset useiframe counts as inline. The same test answers for width and height, so the two
 * cannot differ.
 */
const is_inline = (element: GenericElement) => !element.get_static_property('useiframe');

/** Markup that the author writes. */
export const HTML: ElementDefinition = {
  ...plain_element,
  category: 'visual elements',
  glyph_id: 'html',
  list_order: 8,
  supported_platforms: 'web',
  add_an_invisible_div_on_the_top: true,
  can_fit_width: is_inline,
  can_fit_height: is_inline,
  shows_markup: true,
  // Off unless the author turns it on: an unset property becomes false here.
  can_defer_drawing: (element) => !!element.get_static_property('defer_drawing'),
  change_cursor_style_if_clickable: false,
  use_legacy_in_editor: true,
  use_legacy_in_thumbnail: true,
  field_names: {
    html: { default: '<i>edit me...</i>' },
    useiframe: { default: false },
    stretch_to_fit: { default: false, no_states: true },
    keep_proportion_resize: { no_states: true },
    defer_drawing: { no_states: true },
  },
  defaults: {
    border_style: 'none',
    border_color: '#6B6B6B',
    border_width: 0,
    padding_vertical: 2,
    padding_horizontal: 2,
    width: 200,
    height: 100,
  },
  property_applications: [
    new Dimensions(),
    new Padding(),
    new PaddingFields(after_padding),
    new Border(),
    new BoxShadow(),
    new ResponsiveElement(),
    new Opacity(),
  ],
  updated_default_sizing: { width: 280, height: 150 },
};
