import { PaddingFields } from '@/core/property_applications/paddings';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { Dimensions } from '@/core/property_applications/sizes';
import {
  Background,
  Border,
  BoxShadow,
  Opacity,
  Rotation,
} from '@/core/property_applications/surfaces';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { check_parameters } from './shared/links';
import { plain_element, press_events } from './shared/plain_element';

/** Shows a web page of the app. */
export const WebView: ElementDefinition = {
  ...plain_element,
  display: 'Web View',
  category: 'visual elements',
  glyph_id: 'rectangle',
  list_order: 1,
  supported_platforms: 'mobile',
  events: press_events,
  check_for_errors: check_parameters,
  field_names: {
    page: { default: 'index', no_states: true },
    data_to_send: { no_states: true },
    add_parameters: { no_states: true },
    url_parameters: { no_states: true },
  },
  defaults: { width: 150, height: 150 },
  property_applications: [
    new Dimensions(),
    new Background(),
    new Border(),
    new BoxShadow(),
    new Rotation(),
    new ResponsiveElement(),
    new PaddingFields(),
    new Opacity(),
  ],
  properties_for_new: { min_width_css: '0px', min_height_css: '100%', zoom_disabled: true },
  updated_default_layout: { horiz_alignment: 'center' },
};
