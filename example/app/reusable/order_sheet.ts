import { colour } from '../look.ts';
import { button, sides, words } from '../parts/basics.ts';
import { genre_choices, order_choices } from '../parts/choices.ts';
import { parameter, reusable } from '../parts/frames.ts';
import { by_id, on_change, on_tap, text, told_by } from '../stored_forms.ts';

/** Whoever places the sheet reads the choice from its state. */
const keeps_choice = (list_id: string, state: string) =>
  on_change(list_id, [
    'SetCustomState',
    {
      element_id: 'order_sheet',
      custom_state: `custom.${state}`,
      value: told_by(list_id, 'selected_choices'),
    },
  ]);

/** In it a reader chooses which books come, and in which order. */
export const order_sheet = reusable({
  id: 'order_sheet',
  name: 'Order',
  element_type: 'Sheet',
  parameters: [parameter('found', 'text')],
  custom_states: {
    order_: { display: 'order', value: 'option.order', default_val: 'newest' },
    genre_: { display: 'genre', value: 'option.genre' },
  },
  properties: {
    default_snap_layout: 'fit_content',
    backdrop_color: 'rgba(51,25,43,0.4)',
    background_style: 'bgcolor',
    bgcolor: colour('surface'),
    four_border_style: true,
    border_roundness_top: 28,
    border_roundness_right: 28,
    use_gap: true,
    row_gap: 12,
    padding_top: 8,
    padding_bottom: 20,
    ...sides,
  },
  elements: {
    sheet_order: words('heading', 'Order'),
    sheet_orders: order_choices('order'),
    sheet_genre: words('heading', 'Genre'),
    sheet_genres: genre_choices('genre'),
    sheet_show: button('main', text('Show ', told_by('order_sheet', 'param_found'))),
  },
  workflows: by_id(
    keeps_choice('sheet_orders', 'order_'),
    keeps_choice('sheet_genres', 'genre_'),
    on_tap('sheet_show', ['HideElement', { element_id: 'order_sheet' }]),
  ),
});
