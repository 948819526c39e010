import { value } from './stored_forms.ts';

export const styles = {
  Button_main_: {
    id: 'Button_main_',
    type: 'Button',
    display: 'Main button',
    properties: {
      bgcolor: '#3B6E8F',
      border_roundness: 8,
      font_color: '#FFFFFF',
      font_size: 16,
      font_weight: '500',
    },
    states: {
      0: {
        name: 'pressed',
        condition: value('ThisElement', {}, { name: 'is_pressed' }),
        properties: { bgcolor: '#28506A' },
      },
    },
    transitions: { bgcolor: { duration: 200, fn: 'ease' } },
  },
  Text_title_: {
    id: 'Text_title_',
    type: 'Text',
    display: 'Title',
    properties: { font_color: '#22333B', font_size: 24, font_weight: '700' },
  },
};
