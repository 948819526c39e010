import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { PositionOnly } from '@/core/property_applications/sizes';
import { Opacity } from '@/core/property_applications/surfaces';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { plain_element } from './shared/plain_element';

/** The platform's badge, where an author wants it. */
export const PoweredByKestro: ElementDefinition = {
  ...plain_element,
  category: 'visual elements',
  display: 'Built on Kestro',
  glyph_id: 'kestro_logo',
  list_order: 10,
  supported_platforms: 'web',
  not_resizable: true,
  change_cursor_style_if_clickable: false,
  field_names: {
    element_type: { default: 'image_black', no_states: true },
    add_border: { in_style: true, no_states: true },
    text_color: { default: '#C9C9C9', in_style: true, no_states: true },
  },
  defaults: { width: 79, height: 42 },
  property_applications: [new PositionOnly(), new ResponsiveElement(), new Opacity()],
};
