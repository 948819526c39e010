/** What the views are made of, in the look of the app. */
import { colour } from './look.ts';
import { type Elements, in_order, type Stored, text, value } from './stored_forms.ts';
import type { styles } from './styles.ts';

type StyleOf<Type extends string> = keyof typeof styles extends infer Name
  ? Name extends `${Type}_${infer Short}_`
    ? Short
    : never
  : never;

export const words = (style: StyleOf<'Text'>, words: unknown, properties: Stored = {}) => ({
  type: 'Text',
  style: `Text_${style}_`,
  properties: { text: words, fit_height: true, ...properties },
});

export const button = (style: StyleOf<'Button'>, words: string, properties: Stored = {}) => ({
  type: 'Button',
  style: `Button_${style}_`,
  properties: {
    text: words,
    ...(properties.icon ? { button_type: 'label_icon' } : {}),
    ...height(52),
    ...properties,
  },
});

/** Something to fill in. */
export const field = (
  type: 'Input' | 'MultiLineInput' | 'DateInput',
  placeholder: string,
  properties: Stored = {},
) => ({
  type,
  style: `${type}_field_`,
  properties: { placeholder, ...height(52), ...properties },
});

/** What is filled in goes into the field of the thing around it, here and on the server. */
export const saved_in = (bind_field: string) => ({ auto_binding: true, bind_field });

export const width = (points: number) => ({
  single_width: true,
  min_width_css: `${points}px`,
  max_width_css: `${points}px`,
});

export const height = (points: number) => ({
  single_height: true,
  min_height_css: `${points}px`,
  max_height_css: `${points}px`,
});

/** The margins of a view, for what a list holds: it reaches from edge to edge. */
export const sides = { padding_left: 20, padding_right: 20 };

const group =
  (container_layout: 'row' | 'column') =>
  (gap: number, elements: Elements, properties: Stored = {}) => ({
    type: 'Group',
    properties: {
      container_layout,
      background_style: 'none',
      use_gap: true,
      row_gap: gap,
      column_gap: gap,
      fit_height: true,
      min_height_css: '0px',
      min_width_css: '0px',
      ...properties,
    },
    elements,
  });

/** Elements side by side. */
export const row = group('row');
/** Elements one under the other. */
export const column = group('column');

/** An element that is there, and takes its place, only while the condition holds. */
export const only_when = (
  condition: unknown,
  { properties, states = {}, ...element }: Elements[string],
): Elements[string] => ({
  ...element,
  properties: { ...(properties as Stored), is_visible: false, collapse_when_hidden: true },
  states: {
    ...(states as Stored),
    [Object.keys(states as Stored).length]: {
      name: 'shown',
      condition,
      properties: { is_visible: true },
    },
  },
});

/** The bar of a view without a tab: it has no colour, and a button that leads back. */
export const bar = (leave_id: string, leave: string, title = '', icon = ''): Elements[string] => ({
  type: 'AppBar',
  properties: {
    title,
    title_color: colour('text'),
    title_style_android: 'center',
    background_style: 'none',
    show_bottom_border: false,
    show_back_button: false,
  },
  elements: {
    [leave_id]: {
      type: 'AppBarButton',
      properties: {
        app_bar_button_type: 'leading',
        text: leave,
        ...(icon && {
          button_type: 'label_icon',
          icon,
          icon_size: 22,
          icon_color: colour('primary'),
        }),
        button_gap: 4,
        font_size: 17,
        font_color: colour('primary'),
        fit_width: true,
        fit_height: true,
        min_height_css: '44px',
      },
    },
  },
});

/** An input under its label. */
export const labelled = (id: string, label: string, element: Elements[string]) =>
  column(6, { [`${id}_label`]: words('label', label), [id]: element });

interface View {
  id: string;
  name: string;
  elements: Elements;
  properties?: Stored;
  workflows?: Record<string, Stored>;
}

/** A view in evening light. */
export const view = ({ id, name, elements, properties, workflows = {} }: View) => ({
  id,
  name,
  type: 'Page',
  is_mobile_view: true,
  properties: {
    title: name,
    container_layout: 'column',
    element_version: 5,
    responsive_version: 1,
    backdrop_background_style: 'gradient',
    backdrop_background_gradient_direction: 'top',
    backdrop_background_gradient_from: colour('glow'),
    backdrop_background_gradient_mid: colour('background'),
    backdrop_background_gradient_to: colour('background'),
    use_gap: true,
    row_gap: 20,
    padding_top: 16,
    padding_left: 20,
    padding_right: 20,
    padding_bottom: 20,
    ...properties,
  },
  elements: in_order(elements),
  workflows,
});

/** Of a view whose whole content is one list, which reaches from edge to edge. */
export const list_view = (view_type: 'vertical_list' | 'section_list') => ({
  view_type,
  padding_top: 0,
  padding_right: 0,
  padding_bottom: 0,
  padding_left: 0,
});

/** A field of the thing that the group around the element shows. */
export const its = (field: string, ...more: Stored[]) =>
  value('ElementParent', {}, { name: field }, ...more);

/** What a cell shows, for the workflows of what stands in it. */
export const of_cell = (cell: 'VerticalListItem' | 'HorizontalListItem') =>
  value('ElementAncestor', { ancestor_type: cell, fetch_data: true });

/** For a group inside of one that shows a book: its elements see that book, too. */
export const same_book = { group_type: 'custom.book', data_source: value('ElementParent') };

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

const tail = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 14 4"><path fill="#E5432E" d="M0 0h14v4L7 0 0 4z"/></svg>',
)}`;

export const option = (set: 'genre' | 'state', name: string) =>
  value('OneOptionValue', { option_set: `option.${set}`, option_value: name });

/** It hangs in books that are being read, and as far as they have been. */
function ribbon(id: string, cover_width: number, cover_height: number) {
  const wide = Math.round(cover_width * 0.09);
  const tail_height = Math.round(wide * 0.3);
  const read_part = its(
    'page_number',
    { name: 'divide', args: its('pages_number') },
    { name: 'times', args: cover_height - tail_height },
    { name: 'floor' },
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
      margin_right: Math.round(cover_width * 0.06),
    },
  );
  const is_being_read = { name: 'equals', args: option('state', 'reading') };
  return only_when(its('state_option_state', is_being_read), hanging);
}

/** Of the book that the group around it shows. */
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
      src: drawn_cover(
        its('genre_option_genre', { name: 'display' }),
        its('title_text', in_address),
        its('author_text', in_address),
      ),
      alt_tag: text('Cover of ', its('title_text')),
      stretch_or_rescale: 'zoom',
      ...width(wide),
      ...height(high),
      border_roundness: 3,
      boxshadow_enable: true,
      elevation_level: 'L2',
      boxshadow_color: colour('shadow'),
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
