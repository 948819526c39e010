/*
 * Puts four sliders on a page: a single value, a range, an upright one and a disabled one.
 */
import { page } from './view.ts';

const size = { single_height: true, min_height_css: '48px' };
const colours = { handle_color: '#6A2C55', range_area_color: '#D9BCCB' };

/**
 * stars starts at 3 of 5. upright doesn't use size: it needs its own height, and equal width
 * limits keep it 60px wide.
 */
export const SliderInput_page = page('SliderInput', {
  stars: { type: 'SliderInput', properties: { ...size, max_value: 5, content: 3 } },
  range: { type: 'SliderInput', properties: { ...size, ...colours, range_type: 'range' } },
  upright: {
    type: 'SliderInput',
    properties: {
      orientation: 'vertical',
      single_height: true,
      min_height_css: '160px',
      single_width: true,
      min_width_css: '60px',
      max_width_css: '60px',
    },
  },
  fixed: { type: 'SliderInput', properties: { ...size, disabled: true } },
});
