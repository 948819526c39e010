/*
 * Puts three dropdowns of one size on a page: typed choices, stored options and a disabled one.
 */
import { option, options_of } from '../app/parts/choices.ts';
import { page } from './view.ts';

const size = { single_height: true, min_height_css: '48px', padding_left: 12, padding_right: 24 };

/**
 * Newlines part the typed choices, here three. The default must come from the same 'genre' set as
 * the options.
 */
export const Dropdown_page = page('Dropdown', {
  cup: { type: 'Dropdown', properties: { ...size, choices: 'small\nlarge\npot' } },
  genre: {
    type: 'Dropdown',
    properties: { ...size, ...options_of('genre'), default: option('genre', 'novel') },
  },
  no_cup: { type: 'Dropdown', properties: { ...size, placeholder: 'Not for you', disabled: true } },
});
