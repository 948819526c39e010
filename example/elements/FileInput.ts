/*
 * Puts three file inputs of one size on a page. The placeholder of small_file states its max_size
 * in words, so change both together.
 */
import { page } from './view.ts';

const size = { single_height: true, min_height_css: '48px', padding_top: 14 };

export const FileInput_page = page('FileInput', {
  file: { type: 'FileInput', properties: size },
  small_file: {
    type: 'FileInput',
    properties: { ...size, placeholder: 'At most one megabyte', max_size: 1 },
  },
  no_file: {
    type: 'FileInput',
    properties: { ...size, placeholder: 'Not for you', disabled: true },
  },
});
