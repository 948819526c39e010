import { reference } from './references.ts';
import type { Change } from './store.ts';

const id = (kind: number, index: number) =>
  `17000000000${kind}0x${String(index + 1).padStart(18, '0')}`;

const reader_names = ['Ida', 'Jonas', 'Mira'];
const favourites = ['novel', 'essay', 'poetry'];

/** Whoever tries the app can come in as her. */
export const example_reader = {
  id: id(1, 0),
  email: 'ida@example.com',
  password: 'a good book',
};

/** Title, pages, genre, tags, and whose list it is on. */
const shelf: Array<[title: string, pages: number, genre: string, tags: string[], reader: number]> =
  [
    ['The Moonstone', 528, 'novel', ['mystery', 'London'], 0],
    ['Walden', 352, 'essay', ['nature'], 1],
    ['Around the World in Eighty Days', 248, 'novel', ['travel', 'London'], 0],
    ['Treasure Island', 292, 'novel', ['sea', 'travel'], 0],
    ['Middlemarch', 880, 'novel', ['country'], 2],
    ['The Wind in the Willows', 240, 'novel', ['nature', 'country'], 1],
    ['Leaves of Grass', 145, 'poetry', ['nature'], 2],
    ['Emma', 474, 'novel', ['country'], 2],
    ['Frankenstein', 280, 'novel', ['mystery'], 0],
    ['Songs of Innocence', 68, 'poetry', ['London'], 1],
    ['Self-Reliance', 60, 'essay', [], 1],
    ['Twenty Thousand Leagues under the Sea', 394, 'novel', ['sea', 'travel'], 0],
    ['The Mysterious Island', 723, 'novel', ['sea', 'mystery'], 0],
    ['Sonnets from the Portuguese', 64, 'poetry', [], 2],
    ['A Room with a View', 226, 'novel', ['travel'], 2],
    ['Moby-Dick', 635, 'novel', ['sea'], 1],
    ['Goblin Market', 56, 'poetry', ['country'], 0],
    ['Essays of Elia', 320, 'essay', ['London'], 2],
    ['Jane Eyre', 532, 'novel', ['country', 'mystery'], 1],
    ['The Time Machine', 118, 'novel', ['travel'], 1],
  ];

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
      authentication: { email: { email: `${name.toLowerCase()}@example.com` } },
      'Created By': reference(id(1, index)),
    },
  })),
  ...shelf.map(([title, pages, genre, tags, reader]) => {
    const sequel = sequels.get(title);
    return {
      id: book_id(title),
      type: 'custom.book',
      changes: {
        title_text: title,
        pages_number: pages,
        genre_option_genre: genre,
        tags_list_text: tags,
        finished_boolean: pages < 100,
        sequel_custom_book: sequel ? reference(book_id(sequel)) : null,
        'Created By': reference(id(1, reader)),
      },
    };
  }),
];
