/*
 * Puts two picture inputs of one height on a page; the second also limits the image's width.
 */
import { page } from './view.ts';

const size = { single_height: true, min_height_css: '140px' };

export const PictureInput_page = page('PictureInput', {
  picture: { type: 'PictureInput', properties: size },
  small_picture: {
    type: 'PictureInput',
    properties: { ...size, placeholder: 'Is made smaller first', limit_image_width: true },
  },
});
