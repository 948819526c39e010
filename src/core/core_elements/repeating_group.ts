/*
 * Defines the element that repeats its cells over a list: its fields and defaults, when it may fit
 * its content, which errors are reported, and which messages other expressions can read from it.
 * Messages depend on the single element: add_specific_messages adds those for the list and for
 * loading first, then the paging ones only when turns_pages finds a grid of fixed size. The paging
 * messages hold no state of their own. They combine the show_range and list_data states of an
 * instance with the row and column counts each time they are read.
 */
import type { ElementInstance } from '@/core/element_instance';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { Dimensions, ResponsiveContainer } from '@/core/property_applications/sizes';
import { Background, Border, BoxShadow, Opacity } from '@/core/property_applications/surfaces';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { _check_for_errors_datasource_set_to_self } from './shared/data_source_check';
import {
  add_list_data_message,
  loading_message,
  state_value_helper_for_list,
} from './shared/lists';
import { plain_element } from './shared/plain_element';
import { get_fixed_cell_rg_column_count, get_min_width } from './shared/repeating_groups';
import { state_message } from './shared/state_message';

type Messages = Record<string, MessageSpec>;

/**
 * Both constants are spread after the default in a field's entry, so a flag set here would win
 * over the same flag written before the spread.
 */
const fixed = { no_states: true };
const styled = { no_states: true, in_style: true };

/**
 * One fixed side is enough here, whereas turns_pages asks for both in the newer layout.
 */
const has_fixed_side = (element: GenericElement): boolean =>
  !!element.get_static_property('fixed_columns') || !!element.get_static_property('fixed_rows');

/** Shows the items of a list on web pages, each in a cell with elements of its own. */
export const RepeatingGroup: ElementDefinition = {
  ...plain_element,
  display: 'Repeating Group',
  category: 'containers',
  glyph_id: 'repeating_group',
  list_order: 2,
  supported_platforms: 'web',
  is_list: true,
  is_repeating: true,
  new_namespace: true,
  can_have_children: true,
  draws_own_children: true,
  no_fixed_sizing: true,
  change_cursor_style_if_clickable: true,
  show_overflow_on_drag: true,
  use_element_search_data() {},
  // The nesting check concerns only elements outside the first responsive version's layout, and
  // reports only when both this group and the first entry of its RepeatingGroup parents are
  // vertical_extendable. A group with no such parent passes.
  check_for_errors(element, report) {
    const extends_itself = (list: GenericElement) =>
      list.get_static_property('layout_style') === 'vertical_extendable';
    if (!element.is_responsive_v1() && extends_itself(element)) {
      const outer = element.parents('RepeatingGroup').to_array()[0];
      if (outer && extends_itself(outer)) {
        report(
          `${element.get_name()}: extendible vertical scrolling repeating group cannot be nested`,
        );
      }
    }
    // Runs whatever the outcome of the nesting check, so one element can get both reports.
    _check_for_errors_datasource_set_to_self(element, 'get_list_data', report);
  },
  field_names: {
    group_type: fixed,
    data_source: {},
    rows: { default: 4 },
    columns: { default: 1, in_style: false },
    separator_style: { default: 'dashed', ...styled },
    separator_width: { default: 1, ...styled },
    separator_color: { default: '#969696', ...styled },
    row_cell_gap: { default: 0 },
    column_cell_gap: { default: 0 },
    layout_style: { default: 'infinite_scroll', ...fixed },
    cell_min_width: { default: 100, ...fixed },
    fixed_width: fixed,
    use_max_width: { default: false, ...fixed },
    max_width: { default: 100, optional: true, ...fixed },
    allow_more_than_one_colum: { default: false, ...fixed },
    responsive_alignment: { default: 'center', ...fixed },
    fixed_columns: { default: false, ...fixed },
    fixed_rows: { default: false, ...fixed },
    cell_min_width_css: { default: '100px' },
    cell_min_height_css: { default: '100px' },
    auto_fit_row: { default: false, ...fixed },
    auto_fit_column: { default: false, ...fixed },
    scroll_direction: { default: 'vertical', ...fixed },
    show_all_items: { default: false, ...fixed },
    masonry: { default: false, ...fixed },
  },
  defaults: { width: 300, height: 350, fixed_columns: true, fixed_rows: true },
  styleable_properties: {
    columns: false,
    fixed_columns: false,
    cell_min_width_css: false,
    cell_min_height_css: false,
  },
  property_applications: [
    new Dimensions(),
    new Border(),
    new BoxShadow(),
    new Background(),
    new ResponsiveElement(),
    new ResponsiveContainer(),
    new Opacity(),
  ],
  properties_for_new: {
    container_layout: 'column',
    min_height_css: '232px',
    single_width: false,
    min_width_css: '140px',
    fit_width: true,
    cell_min_height_css: '56px',
  },
  updated_default_sizing: { width: 280 },

  // A group with no fixed side can't fit its width while it scrolls vertically, and can't fit its
  // height while it scrolls horizontally. With the defaults for new elements, both sides are fixed
  // and both answers are true.
  can_fit_width: (element) =>
    has_fixed_side(element) || element.get_static_property('scroll_direction') !== 'vertical',
  can_fit_height: (element) =>
    has_fixed_side(element) || element.get_static_property('scroll_direction') !== 'horizontal',
  get_min_width,

  get_states: () => ['list_data', 'show_range', 'loading'],
  get_state_value: state_value_helper_for_list,
  get_messages: () => [
    'set_list_data',
    'clear_list',
    'show_previous',
    'show_next',
    'draw_till',
    'scroll_to',
    'go_to_page',
    'resize_cell',
    'resize_dummies',
  ],
  // The id of the list state is split at its dots and its last part compared with this element's
  // id. On a match the method returns before adding anything, so the loading and paging messages
  // are left out as well as those of the list.
  add_specific_messages(messages, element) {
    const id = element.get_state_value('list_data').id();
    // A list of elements of its own kind would describe itself without end.
    if (id.split('.').at(-1) === element.id()) return;
    add_list_data_message(messages, element);
    messages.get_loading_status = loading_message;
    if (turns_pages(element)) add_paging_messages(messages, element);
  },
  /** The cells come from the list. */
  register_children() {},
};

/** Only grids of a fixed size have pages. */
const turns_pages = (element: GenericElement): boolean =>
  (element.root()?.get_responsive_version(true) ?? 0) > 0
    ? !!element.get_static_property('fixed_rows') && !!element.get_static_property('fixed_columns')
    : element.get_static_property('layout_style') === 'limit_items';

interface Grid {
  rows: AuthorValue;
  columns: AuthorValue;
}

/**
 * Expects that turns_pages has already accepted the element. Each reader takes an optional
 * instance: with one, properties are evaluated for it, and without one the static values of the
 * element are used.
 */
function add_paging_messages(messages: Messages, element: GenericElement): void {
  const is_newer = (element.root()?.get_responsive_version(true) ?? 0) > 0;
  const read = (instance: ElementInstance | undefined, name: string): AuthorValue =>
    instance ? evaluate_property(instance, name) : element.get_static_property(name);
  // In the older layout the column count isn't read from the property but worked out by the
  // helper, since cells there have a fixed size.
  const grid = (instance?: ElementInstance): Grid => ({
    rows: read(instance, 'rows'),
    columns: is_newer ? read(instance, 'columns') : get_fixed_cell_rg_column_count(instance),
  });
  // Turning undefined into null matters for is_last_page: null counts as 0 in its sum, while
  // undefined would make the sum NaN and the answer false.
  const first_shown = (instance?: ElementInstance) => instance?.state('show_range') ?? null;

  // The range start counts from 0 and pages from 1. With 4 rows and 2 columns, a start of 0 gives
  // page 1 and a start of 8 gives 8 / 8 + 1 = 2. A start inside a page rounds up, so 3 gives page
  // 2. If the start, rows or columns are null or undefined, the answer is null.
  messages.page_number = state_message("'s page number", 'number', (instance?: ElementInstance) => {
    const { rows, columns } = grid(instance);
    const first = first_shown(instance);
    if ([first, rows, columns].some((value) => value == null)) return null;
    return Math.ceil(first / (rows * columns)) + 1;
  });
  // The strict comparison makes an unknown start answer false, not null as page_number does.
  messages.is_first_page = state_message(
    ' is on the first page',
    'boolean',
    (instance?: ElementInstance) => first_shown(instance) === 0,
  );
  // True once the end of the current page reaches the length of the list. With 4 rows, 2 columns
  // and a start of 8, the end is 16: a list of 15 is on its last page, a list of 17 is not. A
  // missing list counts as length 0, and missing rows count as 1.
  messages.is_last_page = state_message(
    ' is on the last page',
    'boolean',
    (instance?: ElementInstance) => {
      const { rows, columns } = grid(instance);
      const count = instance?.state('list_data')?.length() ?? 0;
      return (rows ?? 1) * columns + first_shown(instance) >= count;
    },
  );
}
