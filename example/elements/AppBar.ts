/*
 * Shows an app bar with a back button and one text button on each side, and a line of text below
 * it to make visible where the content begins.
 */
import { view } from './view.ts';

const text = (text: string) => ({ type: 'Text', properties: { text, fit_height: true } });

/** As the editor makes them. */
const button = { fit_width: true, fit_height: true, vert_alignment: 'center' };

/**
 * Both buttons spread the same base and add only their side and their text.
 */
export const AppBar = view('AppBar', {
  app_bar_top: {
    type: 'AppBar',
    properties: {
      title: 'App bar',
      title_color: '#6A2C55',
      background_style: 'bgcolor',
      bgcolor: '#FBF3F7',
      show_back_button: true,
      show_bottom_border: true,
    },
    elements: {
      app_bar_leave: {
        type: 'AppBarButton',
        properties: { ...button, app_bar_button_type: 'leading', text: 'Leave' },
      },
      app_bar_save: {
        type: 'AppBarButton',
        properties: { ...button, app_bar_button_type: 'trailing', text: 'Save' },
      },
    },
  },
  app_bar_below: text('What a view holds begins below its bar.'),
});
