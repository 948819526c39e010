/*
 * Describes the element type that plays a video from another site. It starts from `plain_element`
 * and adds the fields that choose the source, the video and the way it plays. The property
 * applications give it size, spacing, border, shadow and opacity, but no background or font. A new
 * one is 320 by 240, a ratio of 4 to 3.
 */
import { after_padding, Padding, PaddingFields } from '@/core/property_applications/paddings';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { Dimensions } from '@/core/property_applications/sizes';
import { Border, BoxShadow, Opacity } from '@/core/property_applications/surfaces';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { plain_element } from './shared/plain_element';

/**
 * Spread into its fields, so each gets a copy. `video_id` goes without it.
 */
const fixed = { no_states: true };

/** The player of another site, inside the page. */
export const Video: ElementDefinition = {
  ...plain_element,
  category: 'visual elements',
  glyph_id: 'video',
  list_order: 7,
  supported_platforms: 'web',
  add_an_invisible_div_on_the_top: true,
  change_cursor_style_if_clickable: false,
  can_fix_aspect_ratio: true,
  field_names: {
    video_source: { default: 'youtube', ...fixed },
    video_id: {},
    auth_token: { optional: true, ...fixed },
    autoplay: { default: false, ...fixed },
    loop: { default: false, ...fixed },
    control_color_vimeo: { default: '#00adef', ...fixed, in_style: true },
  },
  defaults: { width: 320, height: 240, collapse_margin: 500, use_max_width: true, max_width: 100 },
  property_applications: [
    new Dimensions(),
    new Padding(),
    new PaddingFields(after_padding),
    new Border(),
    new BoxShadow(),
    new ResponsiveElement(),
    new Opacity(),
  ],
};
