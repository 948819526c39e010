/*
 * Builds the phone's view of a vertical list of books, with a line above and below the rows and
 * actions that a swipe uncovers. The actions and their workflows are tied by id alone: a key
 * renamed in `actions` must be renamed in `on_tap` too.
 */
import { by_id, on_tap, type Stored } from '../app/stored_forms.ts';
import { books, line, row, title_and_author } from './list_parts.ts';
import { view } from './view.ts';

/**
 * `more` comes last, so it can override any default; each action gets its colour through it.
 */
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

/**
 * Hidden at first and then taking no room; `action_read` shows it, and the two trailing actions
 * hide it again.
 */
const well_read = {
  type: 'Text',
  properties: {
    ...line('Well read!').properties,
    is_visible: false,
    collapse_when_hidden: true,
  },
};

export const VerticalList = view(
  'VerticalList',
  {
    vertical_list: {
      type: 'VerticalList',
      properties: { ...books, separators: 'inset' },
      elements: {
        above_rows: line('All books', 24),
        well_read,
        vertical_item: {
          type: 'VerticalListItem',
          properties: row,
          elements: { ...title_and_author('vertical'), ...actions },
        },
        below_rows: line('That is all'),
      },
    },
  },
  {
    workflows: by_id(
      on_tap('action_read', ['ShowElement', { element_id: 'well_read' }]),
      on_tap('action_later', ['HideElement', { element_id: 'well_read' }]),
      on_tap('action_begin', ['HideElement', { element_id: 'well_read' }]),
    ),
  },
  { view_type: 'vertical_list' },
);
