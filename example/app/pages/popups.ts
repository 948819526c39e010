/** What opens above the web page. */
import { colour, fonts } from '../look.ts';
import {
  button,
  column,
  field,
  height,
  its,
  labelled,
  only_when,
  row,
  width,
  words,
} from '../parts/basics.ts';
import {
  cover,
  cover_frame,
  drawn_cover,
  in_address,
  its_cover,
  same_book,
} from '../parts/books.ts';
import { option, options_of } from '../parts/choices.ts';
import {
  type Action,
  by_id,
  type Elements,
  type Message,
  on_tap,
  type Stored,
  text,
  told_by,
  value,
} from '../stored_forms.ts';

/**
 * The same padding on all four sides. `popup` spreads its 28 before the caller's properties, which
 * is how the large cover gets by with 20.
 */
const roomy = (padding: number) => ({
  padding_top: padding,
  padding_right: padding,
  padding_bottom: padding,
  padding_left: padding,
});

/** As wide as the window, up to a limit. */
export const popup = (
  widest: number,
  elements: Elements,
  properties: Stored = {},
): Elements[string] => ({
  type: 'Popup',
  properties: {
    container_layout: 'column',
    use_gap: true,
    row_gap: 20,
    ...roomy(28),
    min_width_css: '0px',
    max_width_css: `${widest}px`,
    fit_height: true,
    min_height_css: '0px',
    background_style: 'bgcolor',
    bgcolor: colour('surface'),
    border_roundness: 20,
    boxshadow_style: 'outset',
    boxshadow_color: colour('shadow'),
    boxshadow_horizontal: 0,
    boxshadow_vertical: 12,
    boxshadow_blur: 40,
    greyout_color: 'rgba(51,25,43,.5)',
    greyout_blur: 3,
    ...properties,
  },
  elements,
});

/** The button that closes a popup, at its end. */
export const closing = (id: string, label = 'Close') => ({
  [id]: button('quiet', label, {
    ...height(44),
    fit_width: true,
    min_width_css: '0px',
    horiz_alignment: 'flex-end',
    padding_left: 20,
    padding_right: 20,
  }),
});

/** Opens a popup of books with this one. */
const show = (element_id: string, data_source: Stored): Action[] => [
  ['DisplayGroupData', { element_id, data_source }],
  ['ShowElement', { element_id }],
];
/**
 * `element_id` is what gets tapped; the popup is fixed as page_opened. `show` hands over the book
 * before it makes the popup visible, so the popup does not appear with the book of an earlier tap.
 */
export const opens_book = (element_id: string, book: Stored) =>
  on_tap(element_id, ...show('page_opened', book));

/**
 * Compares the state of the book in the surrounding group, so it fits only on elements inside a
 * group that shows a book. For a finished book it does not hold, and the line with the page number
 * is hidden.
 */
const is_in_the_middle = its('state_option_state', {
  name: 'equals',
  args: option('state', 'reading'),
});

/**
 * Holds no book of its own: group_type only says what kind it takes, and DisplayGroupData puts one
 * in at each opening. The row and the column inside repeat same_book because `its` looks at the
 * group directly around an element; without it the words would have no book to read. The close
 * button gets its id here and its action in popup_workflows.
 */
const opened_book = popup(
  560,
  {
    opened_book: row(
      24,
      {
        opened_cover: cover('opened_cover', 168, true),
        opened_words: column(
          6,
          {
            opened_title: words('book', its('title_text')),
            opened_author: words('plain', its('author_text'), { font_color: colour('soft') }),
            opened_genre: words(
              'second',
              text(its('genre_option_genre', 'display'), ', ', its('pages_number'), ' pages'),
            ),
            opened_place: only_when(
              is_in_the_middle,
              words('left', text('Its reader is on page ', its('page_number')), { margin_top: 10 }),
            ),
          },
          { ...same_book, min_width_css: '200px', vert_alignment: 'center' },
        ),
      },
      same_book,
    ),
    ...closing('opened_close'),
  },
  { group_type: 'custom.book' },
);

/** The cover by itself, above the book. */
const large_cover = popup(
  356,
  {
    large_cover: {
      type: 'Image',
      properties: {
        ...its_cover,
        ...cover_frame(300),
      },
    },
  },
  { group_type: 'custom.book', fit_width: true, ...roomy(20) },
);

/**
 * Reads what a form element holds now, by the id of the input itself, such as new_title, not of
 * the labelled group form_new_title around it. The drawn cover and the saving steps both read
 * through it, so renaming an input means changing both.
 */
const typed = (element_id: string, ...more: Message[]) => told_by(element_id, 'get_data', ...more);
const or = (words: unknown) => ({ name: 'defaulting_to', args: words });

/** Its cover is drawn while somebody types. */
const form = popup(560, {
  form_title: words('book', 'Add a book'),
  form_top: row(24, {
    form_cover: {
      type: 'Image',
      properties: {
        src: drawn_cover(
          typed('new_genre', 'display', or('Novel')),
          typed('new_title', or('Your book'), in_address),
          typed('new_author', or(' '), in_address),
        ),
        alt_tag: 'Cover of the new book',
        ...cover_frame(120),
      },
    },
    form_fields: column(
      16,
      {
        form_new_title: labelled(
          'new_title',
          'Title',
          field('Input', 'What is it called?', { mandatory: true }),
          'A book needs a title.',
        ),
        form_new_author: labelled('new_author', 'Author', field('Input', 'Who wrote it?')),
        form_new_sort: row(16, {
          form_new_genre: labelled(
            'new_genre',
            'Genre',
            field('Dropdown', 'Choose one', {
              ...options_of('genre'),
              default: option('genre', 'novel'),
              mandatory: true,
            }),
          ),
          form_new_pages: labelled(
            'new_pages',
            'Pages',
            field('Input', '', {
              content_format: 'int_number',
              mandatory: true,
              content: 200,
              have_a_numerical_range: true,
              min_range_value: 1,
              ...width(100),
            }),
          ),
        }),
        new_was_read: {
          type: 'Checkbox',
          properties: {
            label: 'I’ve finished it',
            font_size: 17,
            font_family: fonts.plain,
            fit_height: true,
            min_height_css: '28px',
          },
        },
        form_new_finished: only_when(
          typed('new_was_read'),
          labelled(
            'new_finished',
            'On which day?',
            field('DateInput', '', { date_format: 'us_short' }),
          ),
        ),
      },
      { min_width_css: '220px' },
    ),
  }),
  form_save: button('main', 'Add to the list'),
});

/** Says that it is done, and goes by itself. */
const saved: Elements[string] = {
  type: 'Alert',
  properties: {
    at_to_top: true,
    margin_top: 20,
    margin_left: 20,
    margin_right: 20,
    fit_width: true,
    max_width_css: '280px',
    fit_height: true,
    min_height_css: '0px',
    ...roomy(14),
    bgcolor: colour('success'),
    font_color: colour('surface'),
    font_family: fonts.plain,
    font_size: 17,
    border_roundness: 28,
  },
};

/**
 * The keys become element ids once the home page spreads them among its elements. The actions here
 * name them as plain strings, so the compiler does not notice when a key is renamed and an action
 * is not.
 */
export const popups = {
  page_opened: opened_book,
  page_large_cover: large_cover,
  page_form: form,
  page_saved: saved,
};

/**
 * The book that page_opened shows at that moment. The large cover takes it from there, so it shows
 * the same book whichever element opened the popup.
 */
const opened = told_by('page_opened', 'get_group_data');

/**
 * In form_save the order matters. ChangeThing finds the new book through 'form_save_action_1',
 * which has to stay the id of the NewThing step, so a step put before it would break the link. It
 * runs only if the box is ticked, and then sets the page reached to the full length: a book of 200
 * pages is saved as read up to page 200. Unticked, these steps set no state, page or day.
 * ResetGroup must follow both, because they read the inputs that it empties. The button page_add
 * stands on the home page itself.
 */
export const popup_workflows = by_id(
  on_tap('opened_close', ['HideElement', { element_id: 'page_opened' }]),
  on_tap('opened_cover', ...show('page_large_cover', opened)),
  on_tap('page_add', ['ShowElement', { element_id: 'page_form' }]),
  on_tap(
    'form_save',
    [
      'NewThing',
      {
        thing_type: 'custom.book',
        initial_values: {
          0: { key: 'title_text', value: typed('new_title') },
          1: { key: 'author_text', value: typed('new_author') },
          2: { key: 'genre_option_genre', value: typed('new_genre') },
          3: { key: 'pages_number', value: typed('new_pages') },
        },
      },
    ],
    [
      'ChangeThing',
      {
        condition: typed('new_was_read'),
        to_change: value('PreviousStep', { action_id: 'form_save_action_1' }),
        changes: {
          0: { key: 'state_option_state', value: option('state', 'was_read') },
          1: { key: 'page_number', value: typed('new_pages') },
          2: { key: 'finished_on_date', value: typed('new_finished') },
        },
      },
    ],
    ['HideElement', { element_id: 'page_form' }],
    ['ResetGroup', { element_id: 'page_form' }],
    ['AlertShowMessage', { element_id: 'page_saved', change_message: true, message: 'Saved' }],
  ),
);
