import { value } from '../app/stored_forms.ts';
import { view } from './view.ts';

const is_pressed = value('ThisElement', {}, { name: 'is_pressed' });
const icon = 'phosphor star';

export const Button = view('Button', {
  button_label: { type: 'Button', properties: { text: 'Label' } },
  button_icon: { type: 'Button', properties: { button_type: 'icon', icon } },
  button_left: {
    type: 'Button',
    properties: { button_type: 'label_icon', text: 'Icon on the left', icon },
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
    },
  },
  button_top: {
    type: 'Button',
    properties: {
      button_type: 'label_icon',
      text: 'Icon above',
      icon,
      icon_placement: 'top',
      min_height_css: '80px',
    },
  },
  button_pressed: {
    type: 'Button',
    properties: { text: 'Feels the finger' },
    states: {
      0: {
        name: 'pressed',
        condition: is_pressed,
        properties: { text: 'Pressed', bgcolor: '#28506A' },
      },
    },
    transitions: { bgcolor: { duration: 200, fn: 'ease' } },
  },
});
