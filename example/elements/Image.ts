import { type Elements, value } from '../app/stored_forms.ts';
import { page, view } from './view.ts';

/** Twice as wide as high. */
const drawing = [
  'data:image/svg+xml;utf8,',
  encodeURIComponent(
    '<svg xmlns="http://www.w3.org/2000/svg" width="200" height="100"><rect width="200" height="100" fill="#1F5C57"/><circle cx="150" cy="50" r="30" fill="#F4D58D"/></svg>',
  ),
].join('');

/** Web pages stretch a picture that is there from the start; one that the app gives keeps its form. */
const drawn = value('ArbitraryText', { arbitrary_text: drawing });

const square = { single_width: true, min_width_css: '100px', use_aspect_ratio: true };
const image = (properties: object) => ({
  type: 'Image',
  properties: { src: drawn, alt_tag: 'The sun over hills', ...properties },
});

const elements: Elements = {
  image_whole: image({ fit_height: true, border_roundness: 16, border_style: 'none' }),
  image_contained: image({ ...square, stretch_or_rescale: 'rescale' }),
  image_cropped: image({ ...square, stretch_or_rescale: 'zoom', rotation_angle: 10 }),
  image_stretched: image({ ...square, stretch_or_rescale: 'stretch' }),
};

export const Image = view('Image', elements);
export const Image_page = page('Image', elements);
