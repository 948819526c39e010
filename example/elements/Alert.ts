/*
 * Shows two alerts, one at its place in the page and one at the top of the screen, each called up
 * by a button of its own.
 */
import { by_id, on_tap } from '../app/stored_forms.ts';
import { page } from './view.ts';

const button = (text: string) => ({
  type: 'Button',
  properties: { text, single_height: true, min_height_css: '48px', fit_width: true },
});

/**
 * Spread into both alerts, so that their height follows their text.
 */
const fits = { fit_height: true, min_height_css: '0px', padding_top: 12, padding_bottom: 12 };

/**
 * Adds the prefix "page_" to both ids, which the keys of the elements below don't carry. What is
 * passed as more goes into the action, such as another message or a time to hold.
 */
const shows = (button_id: string, alert_id: string, more = {}) =>
  on_tap(`page_${button_id}`, ['AlertShowMessage', { element_id: `page_${alert_id}`, ...more }]);

export const Alert_page = page(
  'Alert',
  {
    shows_on_top: button('Say it above everything'),
    shows_in_line: button('Say it below'),
    in_line: { type: 'Alert', properties: { text: 'It has its [b]place[/b] here.', ...fits } },
    on_top: { type: 'Alert', properties: { at_to_top: true, margin_top: 20, ...fits } },
  },
  {
    workflows: by_id(
      shows('shows_on_top', 'on_top', { change_message: true, message: 'Saved' }),
      shows('shows_in_line', 'in_line', { hold: 5000 }),
    ),
  },
);
