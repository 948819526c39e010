/*
 * Builds a page whose elements carry fixed coordinates on a width of 960, together with the data
 * that lets them flow on other widths. One map of elements feeds both the page and its outermost
 * `flowing` call, and the ids listed in that call must be keys of the map. Boxes repeat this on a
 * smaller scale, with their own width and content. The one workflow toggles the answer box, which
 * starts hidden.
 */
import { colour, fonts } from '../look.ts';
import { flowing } from '../older_layout.ts';
import { type Elements, in_order, on_tap, type Stored, value } from '../stored_forms.ts';

/**
 * All four are plain numbers, so the compiler notices no swapped pair; the order has to be kept by
 * hand. Inside a box, left and top count from the box's own corner, not from the page's. The box
 * also hands its third number, the width, to `flowing`.
 */
type Place = [left: number, top: number, width: number, height: number];

const at = ([left, top, width, height]: Place) => ({ left, top, width, height });

/**
 * `more` is spread last, so it can replace the font and colour set here, and even the coordinates.
 */
const words = (place: Place, text: unknown, font_size: number, more: Stored = {}) => ({
  type: 'Text',
  properties: {
    text,
    font_size,
    line_height: 1.4,
    no_bbcode: true,
    ...at(place),
    font_family: fonts.plain,
    font_color: colour('text'),
    ...more,
  },
});

/** A box with its content, one below the other. */
const box = (place: Place, inside: Elements, more: Stored = {}) => ({
  type: 'Group',
  properties: {
    ...at(place),
    min_width: 80,
    border_roundness: 14,
    background_style: 'bgcolor',
    bgcolor: colour('surface'),
    ...more,
  },
  elements: inside,
  responsive_data: flowing(place[2], inside, [[Object.keys(inside)]]),
});

/**
 * The numbers depend on each other: texts 240 wide, starting at 20, leave 20 free on the right of
 * a 280 box, and the second text ends at 74, 20 above the bottom edge. The id begins the ids of
 * both texts, so it must differ from card to card.
 */
const card = (id: string, left: number, heading: string, says: unknown) =>
  box([left, 170, 280, 94], {
    [`${id}_heading`]: words([20, 16, 240, 20], heading, 14, { font_color: colour('soft') }),
    [`${id}_says`]: words([20, 44, 240, 30], says, 20, { font_family: fonts.title }),
  });

/**
 * The title and author cards each run this search by themselves. They speak of the same book
 * because type, sort and direction are shared here.
 */
const of_newest = (name: string) =>
  value(
    'Search',
    { type_to_find: 'custom.book', sort_field: 'Created Date', descending: true },
    'first_element',
    { name },
  );

/**
 * Tops are absolute, so a change in one height means moving what follows. The cards end at 170 +
 * 94 = 264, the question starts at 294, the answer fills 330 to 394, and the last line ends at
 * 426, 40 above the page's height of 466. The answer has collapse_when_hidden so that it holds no
 * space while it is closed.
 */
const elements = {
  older_title: words([40, 40, 880, 48], 'How pages used to be', 34, { font_family: fonts.title }),
  older_about: words(
    [40, 100, 880, 24],
    'Each element has the place where somebody drew it, on a page of one width.',
    17,
    { font_color: colour('soft') },
  ),
  older_newest: card('older_newest', 40, 'The newest book', of_newest('title_text')),
  older_author: card('older_author', 340, 'Who wrote it', of_newest('author_text')),
  older_promise: card(
    'older_promise',
    640,
    'On other windows',
    'Boxes that find no room side by side stand below each other.',
  ),
  older_asks: words([40, 294, 880, 24], 'What if something grows?', 17, {
    font_color: colour('primary'),
    underline: true,
  }),
  older_answer: box(
    [40, 330, 880, 64],
    { older_answer_says: words([20, 20, 840, 24], 'Then all that is below moves down.', 17) },
    { min_width: 30, collapse_when_hidden: true, collapse_animation: true, is_visible: false },
  ),
  older_end: words([40, 406, 880, 20], 'As this line does.', 15, { font_color: colour('soft') }),
};

/** A page of the layout that came before the browser's own. */
export const older = {
  id: 'older_page',
  name: 'older',
  type: 'Page',
  properties: {
    title: 'An older page',
    width: 960,
    height: 466,
    min_width: 30,
    responsive_version: 0,
    new_responsive: true,
    element_version: 5,
    backdrop_background_style: 'gradient',
    backdrop_background_gradient_from: colour('glow'),
    backdrop_background_gradient_to: colour('background'),
  },
  elements: in_order(elements),
  workflows: {
    older_asks_tapped: on_tap('older_asks', ['ToggleElement', { element_id: 'older_answer' }]),
  },
  responsive_data: flowing(960, elements, [
    [['older_title', 'older_about']],
    [['older_newest'], ['older_author'], ['older_promise']],
    [['older_asks', 'older_answer', 'older_end']],
  ]),
};
