/*
 * Collects buttons with a label, an icon or both, and one that changes while pressed. The same
 * elements go into a view and into a page, so a change here shows in both.
 */
import { type Elements, value } from '../app/stored_forms.ts';
import { page, view } from './view.ts';

const icon = 'phosphor star';
/**
 * Common height of the buttons; the icon, too, is shared, so that the examples differ only in what
 * they are to show.
 */
const size = { single_height: true, min_height_css: '48px' };

/**
 * Order matters where size is spread: the button with the icon above sets its 80px after it, and
 * before it the 48px would win. The pressed button takes text and colour from its state as long as
 * the condition holds, and the transition spreads the change of background over 200.
 */
const elements: Elements = {
  button_label: { type: 'Button', properties: { text: 'Label', ...size } },
  button_icon: { type: 'Button', properties: { button_type: 'icon', icon, ...size } },
  button_left: {
    type: 'Button',
    properties: { button_type: 'label_icon', text: 'Icon on the left', icon, ...size },
  },
  button_right: {
    type: 'Button',
    properties: {
      button_type: 'label_icon',
      text: 'Icon on the right',
      icon,
      icon_placement: 'right',
      button_horiz_alignment: 'space-between',
      padding_left: 16,
      padding_right: 16,
      ...size,
    },
  },
  button_long: {
    type: 'Button',
    properties: {
      button_type: 'label_icon',
      text: 'An icon beside words that are too many for a single line',
      icon,
      ...size,
    },
  },
  button_top: {
    type: 'Button',
    properties: {
      button_type: 'label_icon',
      text: 'Icon above',
      icon,
      icon_placement: 'top',
      ...size,
      min_height_css: '80px',
    },
  },
  button_pressed: {
    type: 'Button',
    properties: { text: 'Feels the finger', ...size },
    states: {
      0: {
        name: 'pressed',
        condition: value('ThisElement', {}, 'is_pressed'),
        properties: { text: 'Pressed', bgcolor: '#28506A' },
      },
    },
    transitions: { background_style: { duration: 200, fn: 'ease' } },
  },
};

/**
 * Both exports are given the same object and not copies of it, so neither should change it.
 */
export const Button = view('Button', elements);
export const Button_page = page('Button', elements);
