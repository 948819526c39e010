/*
 * Builds four checkboxes with one factory and hands the same map to the view and the page, so a
 * changed sample changes in both.
 */
import { type Elements, value } from '../app/stored_forms.ts';
import { page, view } from './view.ts';

const is_checked = value('ThisElement', {}, 'get_data');

/**
 * `more` is spread last, so it adds to the defaults or replaces them. State 0 swaps in the filled
 * icon and its colour while is_checked holds; otherwise the plain square stays.
 */
const checkbox = (label: string, more = {}) => ({
  type: 'Checkbox',
  properties: {
    label,
    icon: 'phosphor square',
    fit_height: true,
    min_height_css: '44px',
    font_size: 16,
    checkbox_gap: 8,
    ...more,
  },
  states: {
    0: {
      name: 'checked',
      condition: is_checked,
      properties: { icon: 'phosphor fill check-square', icon_color: '#6A2C55' },
    },
  },
});

const elements: Elements = {
  checkbox_plain: checkbox('Send me the news'),
  checkbox_checked: checkbox('Checked from the start', { contents: 'checked' }),
  checkbox_right: checkbox('With the box at the end, and with a text that takes two lines', {
    icon_placement: 'right',
    checkbox_horiz_alignment: 'space-between',
  }),
  checkbox_disabled: checkbox('Not for you', { disabled: true, font_color: '#8F8F8F' }),
};

export const Checkbox = view('Checkbox', elements);
export const Checkbox_page = page('Checkbox', elements);
