/** What the views are made of, in the look of the app. */
import type { option_sets } from './data.ts';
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

export const button = (style: StyleOf<'Button'>, words: unknown, properties: Stored = {}) => ({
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

/** After a number: the one text for 1, the other for all else. */
export const one_or_more = (one: string, more: string): Stored[] => [
  { name: 'equals', args: 1 },
  {
    name: 'format_boolean',
    properties: { formatting_for_true: one, formatting_for_false: more },
  },
];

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
  column(6, { [`${id}_label`]: words('label', label), [id]: { name: label, ...element } });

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
export const of_cell = (cell: 'VerticalListItem' | 'HorizontalListItem', ...more: Stored[]) =>
  value('ElementAncestor', { ancestor_type: cell, fetch_data: true }, ...more);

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

type OptionSet = keyof typeof option_sets;

export const option = (set: OptionSet, name: string) =>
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

const is_chosen = value('ThisElement', {}, { name: 'selected' });
const cell_is_chosen = value(
  'ElementAncestor',
  { ancestor_type: 'SelectableListItem' },
  { name: 'selected' },
);

/** The options of a set, of which one is chosen by a tap. `element` shows an option. */
const choices = (
  set: OptionSet,
  list: Stored,
  cell: Stored,
  chosen_cell: Stored,
  elements: Elements,
): Elements[string] => ({
  type: 'SelectableList',
  properties: {
    container_layout: 'column',
    choices_style: 'dynamic',
    group_type: `option.${set}`,
    dynamic_type: `option.${set}`,
    data_source: value('AllOptionValue', { option_set: `option.${set}` }),
    select_type: 'single',
    fit_height: true,
    min_width_css: '0px',
    padding_top: 0,
    padding_right: 0,
    padding_bottom: 0,
    padding_left: 0,
    ...list,
  },
  elements: {
    [`${set}_choice`]: {
      type: 'SelectableListItem',
      properties: {
        container_layout: 'row',
        container_vert_alignment: 'center',
        group_type: `option.${set}`,
        fit_height: true,
        ...cell,
      },
      states: { 0: { name: 'chosen', condition: is_chosen, properties: chosen_cell } },
      elements,
    },
  },
});

const in_bold = (properties: Stored) => ({
  states: {
    0: {
      name: 'chosen',
      condition: cell_is_chosen,
      properties: { font_weight: '600', ...properties },
    },
  },
});

const TITLE_IN_ROW = 60;

/** The title of the book that the group around it shows. The view of the book has all of a long one. */
export const title_in_row = {
  ...words('row', its('title_text')),
  states: {
    0: {
      name: 'it is long',
      condition: its(
        'title_text',
        { name: 'length' },
        { name: 'greater_than', args: TITLE_IN_ROW },
      ),
      properties: { text: text(its('title_text', { name: 'truncated', args: TITLE_IN_ROW }), '…') },
    },
  },
};

export const dot = (bgcolor: unknown) => ({
  type: 'Group',
  properties: {
    container_layout: 'column',
    background_style: 'bgcolor',
    bgcolor,
    border_roundness: 6,
    ...width(12),
    ...height(12),
    vert_alignment: 'center',
  },
});

/** Genres in a grid, two or three in a row. `id` begins the ids of all elements in it. */
export const genre_choices = (id: string) =>
  choices(
    'genre',
    { fixed_columns: false, cell_min_width_css: '108px' },
    {
      use_gap: true,
      column_gap: 6,
      min_height_css: '44px',
      padding_top: 12,
      padding_right: 4,
      padding_bottom: 12,
      padding_left: 8,
      background_style: 'bgcolor',
      bgcolor: colour('surface'),
      border_style: 'solid',
      border_width: 1,
      border_color: colour('line'),
      border_roundness: 14,
    },
    { bgcolor: colour('chosen'), border_color: colour('primary') },
    {
      [`${id}_dot`]: dot(its('cloth_text')),
      [`${id}_name`]: {
        ...words('second', its('display'), { font_color: colour('text') }),
        ...in_bold({ font_color: colour('primary') }),
      },
    },
  );

export const order_choices = (id: string) =>
  choices(
    'order',
    { fixed_columns: true, columns: 1, row_gap_shortlist: 0, default: option('order', 'newest') },
    {
      min_height_css: '44px',
      border_style: 'none',
      padding_top: 10,
      padding_right: 0,
      padding_bottom: 10,
      padding_left: 0,
    },
    {},
    {
      [`${id}_name`]: { ...words('plain', its('display')), ...in_bold({}) },
      [`${id}_check`]: only_when(cell_is_chosen, {
        type: 'Icon',
        properties: {
          icon: 'phosphor check',
          icon_color: colour('primary'),
          ...width(24),
          ...height(24),
        },
      }),
    },
  );

/** For a workflow: the book has been read today. */
export const finish = (book: unknown, pages: unknown): [string, Stored] => [
  'ChangeThing',
  {
    to_change: book,
    changes: {
      0: { key: 'state_option_state', value: option('state', 'was_read') },
      1: { key: 'page_number', value: pages },
      2: { key: 'finished_on_date', value: value('PageData', { name: 'Current Date/Time' }) },
    },
  },
];

/** Over the content of a view, above its tabs. */
export const floating = (
  side: 'right' | 'center',
  elements: Elements,
  properties: Stored = {},
): Elements[string] => ({
  type: 'FloatingGroup',
  properties: {
    container_layout: 'row',
    background_style: 'none',
    floating_reference: 'bottom',
    floating_reference_horizontal_resp: side,
    safe_area_behavior: 'outer',
    fit_width: true,
    fit_height: true,
    min_width_css: '0px',
    min_height_css: '0px',
    margin_left: 20,
    margin_right: 20,
    margin_bottom: 16,
    ...properties,
  },
  elements,
});

export const floats = {
  boxshadow_enable: true,
  elevation_level: 'L3',
  boxshadow_color: colour('shadow'),
};
