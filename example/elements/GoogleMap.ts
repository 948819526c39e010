/*
 * Shows one map with a single marker, from the same element in a view and a page.
 */
import type { Elements } from '../app/stored_forms.ts';
import { page, view } from './view.ts';

/**
 * The height is set outright, as a map has no content that could give it one.
 */
const size = { min_width_css: '100%', min_height_css: '300px', single_height: true };

const elements: Elements = {
  map_of_place: {
    type: 'GoogleMap',
    properties: {
      ...size,
      marker_type: 'single',
      data_source: { lat: 52.3676, lng: 4.9041, address: 'Amsterdam' },
      allow_zoom_drag: true,
    },
  },
};

export const GoogleMap = view('GoogleMap', elements);
export const GoogleMap_page = page('GoogleMap', elements);
