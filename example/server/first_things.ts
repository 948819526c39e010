/*
 * Turns two short tables, readers and books, into the changes that fill a store. A row's place in
 * its table makes its id, so rows can refer to each other by number or by title, and ids stay the
 * same at every start as long as the order does. Dates are counted from a fixed day, which keeps
 * them the same, too.
 */
import { DAY_MS } from '../../src/constants/time.ts';
import type { Change } from './data/store.ts';
import { reference } from './references.ts';

/**
 * The kind is one digit, 1 for readers and 2 for books, and keeps rows with the same index apart.
 * id(1, 0) gives 1700000000010x000000000000000001.
 */
const id = (kind: number, index: number) =>
  `17000000000${kind}0x${String(index + 1).padStart(18, '0')}`;

/**
 * The shelf names a reader by his place here, and the favourites go by the same place. Ida has to
 * stay first: the example reader has her id and address.
 */
const reader_names = ['Ida', 'Jonas', 'Mira'];
const favourites = ['mystery', 'essay', 'poetry'];

/** Whoever tries the app can come in as her. */
export const example_reader = {
  id: id(1, 0),
  email: 'ida@example.com',
  password: 'a good book',
};

/** Whose list it is on, and how far it has been read: to a page, whole ("all"), or not yet. */
type Reading = [reader: number, page?: number | 'all'];

/** The newest first. */
const shelf: Array<
  [title: string, author: string, pages: number, genre: string, tags: string[], ...Reading]
> = [
  ['The Moonstone', 'Wilkie Collins', 464, 'mystery', ['London'], 0],
  ['Walden', 'Henry David Thoreau', 352, 'essay', ['nature'], 1],
  ['Around the World in Eighty Days', 'Jules Verne', 248, 'adventure', ['travel', 'London'], 0],
  ['Treasure Island', 'Robert Louis Stevenson', 292, 'adventure', ['sea', 'travel'], 0, 181],
  ['Middlemarch', 'George Eliot', 848, 'novel', ['country'], 2, 357],
  ['The Wind in the Willows', 'Kenneth Grahame', 240, 'tales', ['nature', 'country'], 1, 128],
  ['Leaves of Grass', 'Walt Whitman', 145, 'poetry', ['nature'], 2, 40],
  ['Emma', 'Jane Austen', 474, 'novel', ['country'], 2, 'all'],
  ['Frankenstein', 'Mary Shelley', 280, 'mystery', [], 0, 'all'],
  ['Songs of Innocence', 'William Blake', 68, 'poetry', ['London'], 1, 'all'],
  ['Self-Reliance', 'Ralph Waldo Emerson', 60, 'essay', [], 1],
  [
    'Twenty Thousand Leagues under the Sea',
    'Jules Verne',
    394,
    'adventure',
    ['sea', 'travel'],
    0,
    'all',
  ],
  ['The Mysterious Island', 'Jules Verne', 723, 'adventure', ['sea'], 0],
  ['Sonnets from the Portuguese', 'Elizabeth Barrett Browning', 64, 'poetry', [], 2],
  ['A Room with a View', 'E. M. Forster', 226, 'novel', ['travel'], 2],
  ['Moby-Dick', 'Herman Melville', 635, 'adventure', ['sea'], 1, 92],
  ['Goblin Market', 'Christina Rossetti', 56, 'tales', ['country'], 0],
  ['Essays of Elia', 'Charles Lamb', 320, 'essay', ['London'], 2],
  ['Jane Eyre', 'Charlotte Brontë', 532, 'novel', ['country'], 1, 'all'],
  ['The Time Machine', 'H. G. Wells', 118, 'novel', ['travel'], 1],
];

/**
 * Months count from 0: this is 18:00 UTC on 2 April 2026.
 */
const first_day = Date.UTC(2026, 3, 2, 18);

function progress(pages: number, page: number | 'all' = 0, began: number) {
  // A day for every 40 pages, begun ones included: Emma with 474 takes 12 days. The remainder by 3
  // spreads the ratings from 3 to 5; hers is 3.
  if (page === 'all') {
    const finished_on_date = began + Math.ceil(pages / 40) * DAY_MS;
    return {
      state_option_state: 'was_read',
      page_number: pages,
      finished_on_date,
      rating_number: 3 + (pages % 3),
    };
  }
  // A row that ends before the page comes here as 0, which counts as not begun.
  return { state_option_state: page ? 'reading' : 'to_read', page_number: page };
}

/**
 * Titles have to be unique and spelt as on the shelf: the first match gives the number, and an
 * unknown title would give an id that no book has.
 */
const book_id = (title: string) =>
  id(
    2,
    shelf.findIndex(([one]) => one === title),
  );

const sequels = new Map([['Twenty Thousand Leagues under the Sea', 'The Mysterious Island']]);

/** What a new store begins with: readers, and the books on their lists. */
export const first_things: Change[] = [
  ...reader_names.map((name, index) => ({
    id: id(1, index),
    type: 'user',
    changes: {
      name_text: name,
      favourite_option_genre: favourites[index],
      user_signed_up: true,
      keeps_list_boolean: true,
      authentication: { email: { email: `${name.toLowerCase()}@example.com` } },
      'Created By': reference(id(1, index)),
    },
  })),
  ...shelf.map(([title, author, pages, genre, tags, reader, page], index) => {
    const sequel = sequels.get(title);
    // The first of the 20 rows gets 20 days, the last one day.
    const added = first_day + (shelf.length - index) * DAY_MS;
    return {
      id: book_id(title),
      type: 'custom.book',
      changes: {
        title_text: title,
        author_text: author,
        pages_number: pages,
        genre_option_genre: genre,
        tags_list_text: tags,
        ...progress(pages, page, added),
        sequel_custom_book: sequel ? reference(book_id(sequel)) : null,
        'Created By': reference(id(1, reader)),
        'Created Date': added,
      },
    };
  }),
];
