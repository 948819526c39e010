import { colour, fonts } from '../look.ts';
import { flowing } from '../older_layout.ts';
import { in_order, type Stored, text, value } from '../stored_forms.ts';

const WIDTH = 960;

type Place = [left: number, top: number, width: number, height: number];
const at = ([left, top, width, height]: Place) => ({ left, top, width, height });

const words = (place: Place, words: unknown, font_size: number, more: Stored = {}) => ({
  type: 'Text',
  properties: {
    ...{ text: words, font_size, no_bbcode: true, ...at(place) },
    ...{ font_family: fonts.plain, font_color: colour('text'), line_height: 1.4, ...more },
  },
});

const newest = value(
  'Search',
  { type_to_find: 'custom.book', sort_field: 'Created Date', descending: true },
  { name: 'first_element' },
);
const of_newest = (name: string) => ({
  ...newest,
  next: { ...(newest.next as Stored), next: { type: 'Message', name } },
});

const card = (place: Place, heading: string, says: unknown) => {
  const inside = {
    heading: words([20, 16, place[2] - 40, 24], heading, 14, { font_color: colour('soft') }),
    says: words([20, 44, place[2] - 40, 30], says, 20, { font_family: fonts.title }),
  };
  return { inside, place };
};

const cards = {
  older_first: card([40, 180, 280, 120], 'Newest', of_newest('title_text')),
  older_second: card([340, 180, 280, 120], 'By', of_newest('author_text')),
  older_third: card(
    [640, 180, 280, 120],
    'A word about this page',
    'It was drawn for one width, and finds its way into every other.',
  ),
};

const elements = {
  older_title: words([40, 40, 880, 50], 'How pages used to be', 34, { font_family: fonts.title }),
  older_about: words(
    [40, 100, 880, 50],
    'Each element has a place, and boxes that find no room beside each other stand below.',
    17,
    { font_color: colour('soft') },
  ),
  ...Object.fromEntries(
    Object.entries(cards).map(([id, { inside, place }]) => {
      const named = Object.fromEntries(
        Object.entries(inside).map(([name, element]) => [`${id}_${name}`, element]),
      );
      return [
        id,
        {
          type: 'Group',
          properties: {
            ...{ ...at(place), min_width: 80, collapse_when_hidden: true },
            ...{ background_style: 'bgcolor', bgcolor: colour('surface'), border_roundness: 14 },
          },
          elements: named,
          responsive_data: flowing(place[2], named, [[Object.keys(named)]]),
        },
      ];
    }),
  ),
  older_end: words([40, 330, 880, 30], text('There are more on the ', 'first page.'), 15),
};

/** A page of the layout that came before the browser's own. */
export const older = {
  id: 'older_page',
  name: 'older',
  type: 'Page',
  properties: {
    ...{ title: 'An older page', width: WIDTH, height: 400, min_width: 30 },
    ...{ responsive_version: 0, new_responsive: true, element_version: 5 },
    backdrop_background_style: 'gradient',
    backdrop_background_gradient_from: colour('glow'),
    backdrop_background_gradient_to: colour('background'),
  },
  elements: in_order(elements),
  responsive_data: flowing(WIDTH, elements, [
    [['older_title', 'older_about']],
    [['older_first'], ['older_second'], ['older_third']],
    [['older_end']],
  ]),
};
