/** What the app shows of a book. */
import { colour } from '../look.ts';
import {
  type Elements,
  type Message,
  on_tap,
  open_view,
  type Stored,
  text,
  value,
} from '../stored_forms.ts';
import { column, height, its, of_cell, only_when, same_thing, sides, width } from './basics.ts';
import { option } from './choices.ts';
import { placed } from './frames.ts';

/** For a group inside of one that shows a book: its elements see that book, too. */
export const same_book = same_thing('custom.book');

export const in_address = {
  name: 'format_text',
  properties: { formatting_type: 'url_encode', replace_space: false },
};

/** The app's server draws a cover for every book. */
export const drawn_cover = (genre: unknown, title: unknown, author: unknown) =>
  text(
    value('PageData', { name: 'Website Home' }),
    'covers/',
    genre,
    '/',
    title,
    '/',
    author,
    '.svg',
  );

/** Of the book that the group around it shows. */
export const its_cover = {
  src: drawn_cover(
    its('genre_option_genre', 'display'),
    its('title_text', in_address),
    its('author_text', in_address),
  ),
  alt_tag: text('Cover of ', its('title_text')),
};

/** For a search: those that are being read, say. */
export const in_state = (state: unknown) => ({
  key: 'state_option_state',
  constraint_type: 'equals',
  value: state,
});

const tail = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 14 4"><path fill="#E5432E" d="M0 0h14v4L7 0 0 4z"/></svg>',
)}`;

/** It hangs in books that are being read, and as far as they have been. */
function ribbon(id: string, cover_width: number, cover_height: number) {
  const wide = Math.round(cover_width * 0.09);
  const tail_height = Math.round(wide * 0.3);
  const read_part = its(
    'page_number',
    { name: 'divide', args: its('pages_number') },
    { name: 'times', args: cover_height - tail_height },
    'floor',
  );
  const hanging = column(
    0,
    {
      [`${id}_strip`]: {
        type: 'Group',
        properties: {
          container_layout: 'column',
          background_style: 'bgcolor',
          bgcolor: colour('ribbon'),
          single_height: true,
          min_height_css: text(read_part, 'px'),
          max_height_css: text(read_part, 'px'),
        },
        transitions: { height_css: { duration: 400, fn: 'ease-out' } },
      },
      [`${id}_tail`]: {
        type: 'Image',
        properties: {
          src: tail,
          stretch_or_rescale: 'stretch',
          ...width(wide),
          ...height(tail_height),
        },
      },
    },
    {
      ...same_book,
      ...width(wide),
      horiz_alignment: 'flex-end',
      margin_top: -cover_height,
      // Web pages else show pictures above what merely follows them.
      zindex: 1,
      margin_right: Math.round(cover_width * 0.06),
    },
  );
  const is_being_read = { name: 'equals', args: option('state', 'reading') };
  return only_when(its('state_option_state', is_being_read), hanging);
}

/** How the picture of a book stands on the page, that many points wide. */
export const cover_frame = (wide: number) => ({
  stretch_or_rescale: 'zoom',
  ...width(wide),
  ...height(wide * 1.5),
  border_roundness: 3,
  boxshadow_enable: true,
  elevation_level: 'L2',
  boxshadow_color: colour('shadow'),
  // Web pages say it in full.
  boxshadow_style: 'outset',
  boxshadow_vertical: 3,
  boxshadow_blur: 8,
});

/** The reader's own picture, else the drawn one, of the book that the group around it shows. */
export function cover(
  id: string,
  wide: number,
  shows_ribbon = false,
  properties: Stored = {},
): Elements[string] {
  const high = wide * 1.5;
  const picture = {
    type: 'Image',
    properties: {
      ...its_cover,
      ...cover_frame(wide),
    },
    states: {
      0: {
        name: 'it has a picture',
        condition: its('cover_image', 'is_not_empty'),
        properties: { src: its('cover_image') },
      },
    },
  };
  return column(
    0,
    {
      [`${id}_picture`]: picture,
      ...(shows_ribbon && { [`${id}_ribbon`]: ribbon(`${id}_ribbon`, wide, high) }),
    },
    { ...same_book, ...width(wide), ...height(high), ...properties },
  );
}

/** A day and its month, or nothing when the reader didn't name the day. */
export const finished_on = its('finished_on_date', {
  name: 'format_date',
  properties: { formatting_type: 'custom', custom_format: 'd mmmm' },
});

export type Book = (...more: Message[]) => Stored;

/** Whoever changes a book has it on his own list. The server asks, too, whatever a phone names. */
export const is_mine = (book: Book, ...more: Message[]): Stored =>
  book('Created By', { name: 'equals', args: value('CurrentUser') }, ...more);

/** For a workflow: the book has been read today. */
export const finish = (book: Book): [string, Stored] => [
  'ChangeThing',
  {
    condition: is_mine(book),
    to_change: book(),
    changes: {
      0: { key: 'state_option_state', value: option('state', 'was_read') },
      1: { key: 'page_number', value: book('pages_number') },
      2: { key: 'finished_on_date', value: value('PageData', { name: 'Current Date/Time' }) },
    },
  },
];

/** In a list of books that reaches from edge to edge. `more` may hold what a swipe uncovers. */
export const book_row = (id: string, card: Stored, more: Elements = {}): Elements[string] => ({
  type: 'VerticalListItem',
  properties: {
    container_layout: 'column',
    group_type: 'custom.book',
    fit_height: true,
    padding_top: 8,
    padding_bottom: 8,
    ...sides,
  },
  elements: { [id]: placed('book_card', { book: value('ElementParent'), ...card }), ...more },
});

/** A tap on the cell opens the view of its book. */
export const opens_book = (id: string, cell: Parameters<typeof of_cell>[0]) =>
  on_tap(
    id,
    open_view('book', { param_values: { 0: { param_id: 'book', param_value: of_cell(cell) } } }),
  );
