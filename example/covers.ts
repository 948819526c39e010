/*
 * Draws book covers as SVG text: cloth, a motif for the genre, the shaded spine and the lettering
 * as one path. Title and author are first reduced to letters the font has, then fitted into a
 * fixed width and turned into outlines, so they don't appear as text in the SVG. The title also
 * yields a number that shifts the motif. Single covers and the composed pictures share cover_of.
 * Both fonts are read while the module loads, so a missing font file makes the import fail.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import opentype, { type Font } from 'opentype.js';
import { option_sets } from './app/data.ts';

/** The words are drawn as outlines: a picture on a phone has no fonts of its own. */
function font(file: string): Font {
  const { buffer, byteOffset, length } = readFileSync(
    join(import.meta.dirname, '../node_modules/@expo-google-fonts', file),
  );
  // A Buffer may be a window into a larger ArrayBuffer. Cutting out exactly its own bytes keeps
  // the parser from starting at foreign data.
  return opentype.parse(buffer.slice(byteOffset, byteOffset + length));
}
const title_font = font('young-serif/400Regular/YoungSerif_400Regular.ttf');
const author_font = font('figtree/600SemiBold/Figtree_600SemiBold.ttf');

const WIDTH = 200;
const HEIGHT = 300;
const SPINE = 12;
/**
 * Left edge of all lettering and upper edge of the title. With a text width of 136 the words end
 * at 162 at the latest, 38 before the right edge.
 */
const MARGIN = 26;

interface Book {
  title: string;
  author: string;
  /** An option of the set "genre". */
  genre: string;
}

/** The cover of a book as SVG, bound in the cloth of its genre. */
export const draw_cover = (book: Book): string => svg(WIDTH, HEIGHT, cover_of(book));

/** A letter that the font lacks would be drawn as an empty box. */
const drawable = (font: Font, text: string): string =>
  Array.from(text)
    .filter((letter) => font.charToGlyphIndex(letter) > 0)
    .join('')
    .replace(/\s+/g, ' ')
    .trim();

const svg = (width: number, height: number, content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}" width="${width}" height="${height}">${content}</svg>`;

/**
 * What comes later lies on top, so the spine and the lettering cover the motif. The group hands
 * the print colour down as fill and stroke but with a stroke width of 0; a motif that wants lines
 * has to set a width itself.
 */
function cover_of({ title, author, genre }: Book): string {
  const { values } = option_sets.genre;
  // An unknown genre is bound as a novel. Object.hasOwn ignores inherited names such as
  // 'toString'. The cast relies on each genre of the option set having a motif of the same key.
  const known = Object.hasOwn(values, genre) ? (genre as keyof typeof motifs) : 'novel';
  const { cloth_text: cloth, print_text: print } = values[known];
  return `<rect width="${WIDTH}" height="${HEIGHT}" fill="${cloth}"/>
<g fill="${print}" stroke="${print}" stroke-width="0">${motifs[known](shift_of(title), cloth)}</g>
<rect width="${SPINE}" height="${HEIGHT}" fill="#000" opacity=".17"/>
<rect x="${SPINE}" width="2" height="${HEIGHT}" fill="#fff" opacity=".16"/>
<path fill="${print}" d="${title_lines(drawable(title_font, title))}${author_line(drawable(author_font, author))}"/>`;
}

/** Of the title and of the author. */
const TEXT_WIDTH = 136;
const TITLE_HEIGHT = 106;
/**
 * Has to go from large to small, because the first size that fits is taken. The height has room
 * for 2 lines at 33 and for 6 at 16.
 */
const TITLE_SIZES = [33, 29, 26, 23, 20.5, 18, 16];
const LINE_HEIGHT = 1.1;

/** In the largest letters with which all words find a place; of a very long title, what fits. */
function title_lines(title: string): string {
  // Declared outside the loop because both are needed after it: if no size fits, they keep the
  // smallest size and its lines.
  let [size = 0, lines] = [0, [''] as string[]];
  for (size of TITLE_SIZES) {
    lines = wrap(title, size);
    const widest = Math.max(...lines.map((line) => title_font.getAdvanceWidth(line, size)));
    // The width is checked too, since wrap doesn't divide words and a long one can stick out at a
    // large size.
    if (widest <= TEXT_WIDTH && lines.length * LINE_HEIGHT * size <= TITLE_HEIGHT) break;
  }
  const room = Math.floor(TITLE_HEIGHT / (LINE_HEIGHT * size));
  // Seven lines at size 16 meet room for floor(106 / 17.6) = 6: five stay as they are, the sixth
  // gets the ellipsis and the seventh is dropped.
  if (lines.length > room) lines = [...lines.slice(0, room - 1), `${lines[room - 1]}…`];
  // The y of an outline is its baseline, so the first line starts three quarters of its size below
  // the margin: at size 16 at 26 + 12 = 38, the next at 55.6.
  const first = MARGIN + 0.75 * size;
  return lines
    .map((line, index) => outline(title_font, line, first + index * LINE_HEIGHT * size, size))
    .join('');
}

/**
 * Fills each line with as many words as fit. A word wider than the line gets one to itself, and an
 * empty title gives one empty line, so there is something to measure.
 */
function wrap(title: string, size: number): string[] {
  const lines: string[] = [];
  for (const word of title.split(/\s+/)) {
    const longer = `${lines.at(-1)} ${word}`;
    // Before the first word there is no last line and longer starts with "undefined"; the check of
    // the length keeps that from being used.
    const fits = lines.length > 0 && title_font.getAdvanceWidth(longer, size) <= TEXT_WIDTH;
    if (fits) lines[lines.length - 1] = longer;
    else lines.push(word);
  }
  return lines;
}

const AUTHOR_SIZE = 14;

function author_line(author: string): string {
  const width = author_font.getAdvanceWidth(author, AUTHOR_SIZE);
  // Shrinks a long name to the width but doesn't enlarge a short one: 170 wide at size 14 becomes
  // 14 * 0.8 = 11.2. An empty name has width 0, the quotient is Infinity and the size stays 14.
  const size = AUTHOR_SIZE * Math.min(1, TEXT_WIDTH / width);
  return outline(author_font, author, 278, size);
}

/**
 * Commands have different coordinates: a line has only x and y, a curve has control points before
 * them, closing has none. Only undefined ones are dropped, since 0 is a valid place. The order is
 * the one SVG expects.
 */
const outline = (font: Font, text: string, y: number, size: number): string =>
  font
    .getPath(text, MARGIN, y, size)
    .commands.map(({ type, x1, y1, x2, y2, x, y }) =>
      [type, ...[x1, y1, x2, y2, x, y].filter((at) => at !== undefined).map(short)].join(' '),
    )
    .join('');

/**
 * One decimal is enough at this scale and keeps the path short: 12.345 becomes 12.3.
 */
const short = (coordinate: number) => Math.round(coordinate * 10) / 10;

/** From -1 to 1, so that no two books of a genre look the same. */
function shift_of(title: string): number {
  let hash = 0;
  // The remainder at each step keeps the hash between 0 and 1008, which the last line maps to -1
  // up to 1. "A" gives 65 / 504 - 1, about -0.87; an empty title gives -1. The same title gets the
  // same shift each time.
  for (const letter of title) hash = (hash * 31 + (letter.codePointAt(0) ?? 0)) % 1009;
  return hash / 504 - 1;
}

/**
 * The last argument is put in as raw attributes, which override what the surrounding group hands
 * down.
 */
const circle = (x: number, y: number, r: number, more = '') =>
  `<circle cx="${x}" cy="${y}" r="${r}" ${more}/>`;

const range = (count: number) => Array.from({ length: count }, (_, index) => index);

/** A picture for each genre: two moons, a coast, windows by night, rings, a sun, a page. */
const motifs = {
  novel: (shift: number) =>
    circle(125 + 5 * shift, 204 - 8 * shift, 46, 'opacity=".5"') + circle(91, 196, 46),

  // The second hill has the colour of the cloth and so dims the first. The sun comes last and
  // moves between x 66 and 110.
  adventure: (shift: number, cloth: string) =>
    `<path opacity=".35" d="M0 216C40 188 70 190 100 208S160 240 200 204V300H0Z"/>
    <path fill="${cloth}" opacity=".45" d="M0 240C40 224 75 235 105 243S170 222 200 233V300H0Z"/>` +
    circle(88 + 22 * shift, 184, 30),

  mystery(shift: number) {
    // Maps -1 to 0 and 1 to 11, so exactly one of the twelve windows is lit.
    const lit = Math.round((shift + 1) * 5.5);
    return range(12)
      .map((window) => {
        // Four columns and three rows: window 5 is in column 1 and row 1, at x 68 and y 182.
        const [x, y] = [36 + 32 * (window % 4), 146 + 36 * Math.floor(window / 4)];
        return `<rect x="${x}" y="${y}" width="20" height="26" rx="2" opacity="${window === lit ? 1 : 0.2}"/>`;
      })
      .join('');
  },

  // The rings need their own stroke width and no fill; they fade outwards from opacity 1 to 0.44.
  poetry: (shift: number) =>
    [6, 18, 30, 42, 54]
      .map((r, ring) =>
        circle(
          120 + 14 * shift,
          200,
          r,
          `fill="none" stroke-width="3" opacity="${1 - 0.14 * ring}"`,
        ),
      )
      .join(''),

  // Sixteen rays at 22.5 degrees close the circle, long and short in turn. The shift tilts the
  // whole by up to 15 degrees.
  tales: (shift: number) =>
    `<g transform="translate(108 198) rotate(${15 * shift})" stroke-width="4" stroke-linecap="round">
    ${range(16)
      .map((ray) => `<path d="M21 0H${ray % 2 ? 39 : 59}" transform="rotate(${22.5 * ray})"/>`)
      .join('')}${circle(0, 0, 11)}</g>`,

  // Every second line changes its length with the shift: the second is 96 long at -1 and 120 at 1.
  // The first is fully opaque, like a heading.
  essay: (shift: number) =>
    [132, 108 + 12 * shift, 124, 84 - 20 * shift, 132, 60 + 16 * shift]
      .map((width, line) => {
        const y = 150 + 17 * line;
        return `<rect x="32" y="${y}" width="${width}" height="7" rx="3.5" opacity="${line ? 0.4 : 1}"/>`;
      })
      .join(''),
};

/**
 * Uses cover_of and not draw_cover, so that the covers become groups in one common SVG.
 */
const standing = (x: number, book: Book) =>
  `<g transform="translate(${x} 0)">${cover_of(book)}</g>`;

/**
 * Turns around 100 150, the middle of a cover. The shadow is drawn first and lies in the same
 * group, so it turns along with the book.
 */
const lying = (x: number, y: number, angle: number, book: Book) =>
  `<g transform="translate(${x} ${y}) rotate(${angle} 100 150)">
  <rect x="4" y="10" width="200" height="300" rx="6" fill="#4A1F38" opacity=".18"/>${cover_of(book)}</g>`;

const walden = { title: 'Walden', author: 'Henry David Thoreau', genre: 'essay' };
const island = { title: 'Treasure Island', author: 'Robert Louis Stevenson', genre: 'adventure' };
const grass = { title: 'Leaves of Grass', author: 'Walt Whitman', genre: 'poetry' };
const willows = { title: 'The Wind in the Willows', author: 'Kenneth Grahame', genre: 'tales' };
const moonstone = { title: 'The Moonstone', author: 'Wilkie Collins', genre: 'mystery' };

/** By name: a shelf with room for one more book, and books for those who have none yet. */
export const pictures: Record<string, () => string> = {
  // The width adds up from 44 on each side, the second book at 440 and its width of 200. The
  // dashed outline fills the gap between 200 and 440, and the board begins where the books end, at
  // y 300.
  shelf: () =>
    svg(
      728,
      312,
      `<g transform="translate(44 0)">${standing(0, walden)}${standing(440, island)}
      <rect x="222" y="2" width="196" height="297" rx="6" fill="none" stroke="#8F7085" stroke-width="4" stroke-dasharray="12 9"/>
      <path d="M298 150h44M320 128v44" stroke="#6A2C55" stroke-width="4" stroke-linecap="round"/></g>
      <rect y="300" width="728" height="12" rx="4" fill="#6A2C55"/>`,
    ),
  // The middle book is drawn last and so lies over the two tilted ones.
  books: () =>
    svg(
      560,
      392,
      lying(60, 60, -13, grass) + lying(300, 60, 13, moonstone) + lying(180, 20, -1, willows),
    ),
};
