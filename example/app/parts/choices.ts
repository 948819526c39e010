/** Options of the app's sets, and lists to choose them from. */
import type { option_sets } from '../data.ts';
import { colour } from '../look.ts';
import { type Elements, type Stored, value } from '../stored_forms.ts';
import { height, icon, its, only_when, width, words } from './basics.ts';

/**
 * A set that data.ts doesn't declare fails to compile. The import is of a type alone, so it loads
 * nothing at run time.
 */
type OptionSet = keyof typeof option_sets;

/**
 * `option('order', 'newest')` refers to `newest` in `option.order`. The compiler checks the set
 * but not the name, which may be any string.
 */
export const option = (set: OptionSet, name: string) =>
  value('OneOptionValue', { option_set: `option.${set}`, option_value: name });

/** What a dropdown of a web page offers. */
export const options_of = (set: OptionSet): Stored => ({
  choices_style: 'dynamic',
  dynamic_type: `option.${set}`,
  data_source: value('AllOptionValue', { option_set: `option.${set}` }),
  option_display_expression: value('InjectedValue', {}, 'display'),
});

/**
 * Asks the element that carries the condition, so it fits the states of the cell itself, not what
 * stands in the cell.
 */
const is_chosen = value('ThisElement', {}, 'selected');
/**
 * The same question from within a cell: a text or an icon looks up to the cell around it, which is
 * what gets selected.
 */
const cell_is_chosen = value(
  'ElementAncestor',
  { ancestor_type: 'SelectableListItem' },
  'selected',
);

/** The options of a set, of which one is chosen by a tap. `elements` show an option. */
const choices = (
  id: string,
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
    [`${id}_choice`]: {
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

/**
 * To be spread over an element without states, such as one from `words`: these `states` would
 * replace others, not join them. `properties` come last, so they add to the weight or override it.
 */
const in_bold = (properties: Stored) => ({
  states: {
    0: {
      name: 'chosen',
      condition: cell_is_chosen,
      properties: { font_weight: '600', ...properties },
    },
  },
});

/**
 * Round, as the radius of 6 is half of the 12 points that are both its least and its greatest
 * size. `bgcolor` may be a value, too: `genre_choices` gives a field of the option that the cell
 * shows.
 */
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
export const genre_choices = (id: string, more: Stored = {}) =>
  choices(
    id,
    'genre',
    { fixed_columns: false, cell_min_width_css: '108px', ...more },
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

/**
 * One order under the other, with `newest` chosen from the start. A chosen cell gets no look of
 * its own (`{}`): bold words and a check tell it. `only_when` collapses the check in the other
 * cells.
 */
export const order_choices = (id: string) =>
  choices(
    id,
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
      [`${id}_check`]: only_when(cell_is_chosen, icon('phosphor check', colour('primary'))),
    },
  );
