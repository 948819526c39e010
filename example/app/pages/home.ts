import { colour } from '../look.ts';
import { column, one_or_more, only_when, row, words } from '../parts/basics.ts';
import { option } from '../parts/choices.ts';
import { page } from '../parts/frames.ts';
import { type Elements, type Stored, text, value } from '../stored_forms.ts';

const books = (state: 'reading' | 'finished' | undefined, ...messages: Stored[]) =>
  value(
    'Search',
    {
      type_to_find: 'custom.book',
      sort_field: 'Created Date',
      descending: true,
      ...(state && {
        constraints: {
          0: {
            key: 'state_option_state',
            constraint_type: 'equals',
            value: option('state', state),
          },
        },
      }),
    },
    ...messages,
  );
const newest = (...messages: Stored[]) => books(undefined, { name: 'first_element' }, ...messages);

const user_is = (name: 'logged_in' | 'not_logged_in') => value('CurrentUser', {}, { name });
const name = value('CurrentUser', {}, { name: 'name_text' });

/** As wide as its neighbours; what finds no room beside them stands below. */
const card = (id: string, heading: string, elements: Elements): Elements => ({
  [id]: column(
    8,
    { [`${id}_heading`]: words('label', heading), ...elements },
    {
      min_width_css: '240px',
      padding_top: 20,
      padding_right: 20,
      padding_bottom: 20,
      padding_left: 20,
      background_style: 'bgcolor',
      bgcolor: colour('surface'),
      border_roundness: 14,
    },
  ),
});

const count = (state: 'reading' | 'finished') =>
  text(
    books(state, { name: 'count' }),
    books(state, { name: 'count' }, ...one_or_more(' book', ' books')),
  );

/** What the web shows to whoever comes by. */
export const home = page({
  id: 'home_page',
  name: 'index',
  elements: {
    page_names: column(4, {
      page_title: words('view', 'Everybody’s books'),
      page_greeting: {
        ...words('plain', 'Welcome! See what others read.', { font_color: colour('soft') }),
        states: {
          0: {
            name: 'somebody is signed in',
            condition: user_is('logged_in'),
            properties: { text: text('Welcome back, ', name) },
          },
        },
      },
    }),
    page_cards: row(16, {
      ...card('page_newest', 'Newest', {
        page_newest_title: words('heading', newest({ name: 'title_text' })),
        page_newest_author: words('second', newest({ name: 'author_text' })),
      }),
      ...card('page_reading', 'Being read', {
        page_reading_count: words('heading', count('reading')),
      }),
      ...card('page_finished', 'Finished', {
        page_finished_count: words('heading', count('finished')),
      }),
    }),
    page_hint: only_when(
      value('PageData', { name: 'Current Page Width' }, { name: 'less_than', args: 600 }),
      words('second', 'On a phone the reading list is an app of its own.'),
    ),
  },
});
