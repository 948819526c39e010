/*
 * Draws a dot, a wide three-colour gradient and a radial gradient, the same in a view and a page.
 */
import type { Elements } from '../app/stored_forms.ts';
import { page, view } from './view.ts';

/**
 * The dot's roundness of 30 is half its 60px width, which makes a square round; change both
 * together. shape_evening sets no width but a ratio of 3, so its height follows its width. In
 * shape_sun, 40 percent of 160px puts the centre 64px below the top, and closest-side ends the
 * circle at the nearest edge.
 */
const elements: Elements = {
  shape_dot: {
    type: 'Shape',
    properties: {
      single_width: true,
      min_width_css: '60px',
      use_aspect_ratio: true,
      background_style: 'bgcolor',
      bgcolor: '#E5432E',
      border_roundness: 30,
    },
  },
  shape_evening: {
    type: 'Shape',
    properties: {
      use_aspect_ratio: true,
      aspect_ratio_width: 3,
      background_style: 'gradient',
      background_gradient_from: '#F9DECB',
      background_gradient_mid: '#E3A08B',
      background_gradient_to: '#6A2C55',
      border_roundness: 20,
      boxshadow_enable: true,
      elevation_level: 'L3',
    },
  },
  shape_sun: {
    type: 'Shape',
    properties: {
      single_height: true,
      min_height_css: '160px',
      background_style: 'gradient',
      background_gradient_style: 'radial',
      background_gradient_from: '#F4D58D',
      background_gradient_to: '#1F5C57',
      background_radial_gradient_xpos: 70,
      background_radial_gradient_ypos: 40,
      background_radial_gradient_size: 'closest-side',
      background_radial_gradient_shape: 'circle',
    },
  },
};

export const Shape = view('Shape', elements);
export const Shape_page = page('Shape', elements);
