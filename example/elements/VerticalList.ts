import { option } from '../app/parts.ts';
import { by_id, on_tap, type Stored, value } from '../app/stored_forms.ts';
import { books, line, row, title_and_author } from './list_parts.ts';
import { view } from './view.ts';

const action = (text: string, swipe_action_side: string, more: Stored = {}) => ({
  type: 'SwipeAction',
  properties: {
    button_type: 'label',
    text,
    swipe_action_side,
    fit_width: true,
    min_width_css: '0px',
    background_style: 'bgcolor',
    font_color: '#FFFFFF',
    ...more,
  },
});

const actions = {
  action_read: action('Read', 'leading', { bgcolor: '#1F5C57' }),
  action_later: action('Later', 'trailing', { bgcolor: '#E8B04A' }),
  action_begin: action('Begin', 'trailing', { bgcolor: '#6A2C55' }),
};

const marks = (id: string, state: string) =>
  on_tap(id, [
    'ChangeThing',
    {
      to_change: value('ElementParent'),
      changes: { 0: { key: 'state_option_state', value: option('state', state) } },
    },
  ]);

export const VerticalList = view(
  'VerticalList',
  {
    vertical_list: {
      type: 'VerticalList',
      properties: { ...books, separators: 'inset' },
      elements: {
        above_rows: line('All books', 24),
        vertical_item: {
          type: 'VerticalListItem',
          properties: row,
          elements: { ...title_and_author, ...actions },
        },
        below_rows: line('That is all'),
      },
    },
  },
  {
    workflows: by_id(
      marks('action_read', 'was_read'),
      marks('action_later', 'to_read'),
      marks('action_begin', 'reading'),
    ),
  },
  { view_type: 'vertical_list' },
);
