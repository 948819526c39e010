/*
 * Shows three popups on a page: a small one, a second that opens above it, and one taller than the
 * window. Buttons open them through workflows, which address elements with page_ before their key,
 * also those nested inside a popup.
 */
import { by_id, type Elements, on_tap } from '../app/stored_forms.ts';
import { page } from './view.ts';

const button = (text: string) => ({
  type: 'Button',
  properties: { text, single_height: true, min_height_css: '48px', fit_width: true },
});

const popup = (properties: object, elements: Elements): Elements[string] => ({
  type: 'Popup',
  properties: {
    container_layout: 'column',
    use_gap: true,
    row_gap: 16,
    fit_height: true,
    min_width_css: '0px',
    min_height_css: '0px',
    max_width_css: '320px',
    padding_top: 20,
    padding_right: 20,
    padding_bottom: 20,
    padding_left: 20,
    ...properties,
  },
  elements,
});

const lines = Object.fromEntries(
  Array.from({ length: 60 }, (_, at): [string, Elements[string]] => [
    `high_line_${at}`,
    { type: 'Text', properties: { text: `Line ${at + 1}`, fit_height: true } },
  ]),
);

/**
 * Adds page_ to both ids, so callers pass the bare keys: opens('opens_high', 'high') shows
 * page_high.
 */
const opens = (button_id: string, popup_id: string) =>
  on_tap(`page_${button_id}`, ['ShowElement', { element_id: `page_${popup_id}` }]);

/**
 * The second popup turns Escape off, so its button and the HideElement workflow are its way out;
 * keep the two together.
 */
export const Popup_page = page(
  'Popup',
  {
    opens_first: button('Open a popup'),
    opens_high: button('Open one that is higher than the window'),
    first: popup(
      { greyout_blur: 4 },
      {
        first_text: { type: 'Text', properties: { text: 'Escape closes it.', fit_height: true } },
        opens_second: button('Open another above it'),
      },
    ),
    second: popup(
      { greyout_color: 'rgba(31,92,87,.7)', prevent_user_from_closing_through_esc: true },
      { closes_second: button('Only this closes it') },
    ),
    high: popup({}, lines),
  },
  {
    workflows: by_id(
      opens('opens_first', 'first'),
      opens('opens_second', 'second'),
      opens('opens_high', 'high'),
      on_tap('page_closes_second', ['HideElement', { element_id: 'page_second' }]),
    ),
  },
);
