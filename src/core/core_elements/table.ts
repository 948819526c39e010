/*
 * Defines a web table as four kinds of element: the table, its main axes, its cross axes and the
 * cells. A cell is a child of its cross axis and refers to its main axis by id, so the two axes
 * play different parts in the tree. The direction of the table decides which of them is called a
 * row and which a column. Data belong to the table, and a cross axis that repeats stands for the
 * items of its list. The definitions are built by spreading shared bases, so a key written later
 * replaces an inherited one.
 */
import { PaddingFields } from '@/core/property_applications/paddings';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { Dimensions, ResponsiveContainer } from '@/core/property_applications/sizes';
import { Background, Border, BoxShadow, Opacity } from '@/core/property_applications/surfaces';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { FieldRecord } from '@/lang/contracts/fields';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Root } from '@/lang/elements/Root';
import { reset_inputs_and_groups } from './core_elements_utilities/element_utils';
import {
  add_list_data_message,
  loading_message,
  state_value_helper_for_list,
} from './shared/lists';
import { plain_element } from './shared/plain_element';
import {
  DEFAULT_COLUMN_WIDTH,
  DEFAULT_HEADER_ROW_HEIGHT,
  DEFAULT_REPEATING_ROW_HEIGHT,
  getAxes,
  NUM_DEFAULT_COLUMNS,
  NUM_DEFAULT_ROWS_EDITOR,
} from './shared/table_axes';
import {
  axis_display,
  cell_name,
  cross_axis_name,
  is_repeating_axis,
  main_axis_name,
  makeName,
  new_table_parts,
  place_beside_neighbour,
} from './shared/table_parts';

const fixed = { no_states: true };
const styled = { no_states: true, in_style: true };

/**
 * For example, separator_fields('vertical') gives vertical_separator_style,
 * vertical_separator_width and vertical_separator_color. The table spreads the result for both
 * directions.
 */
const separator_fields = (name: string): Record<string, FieldRecord> => ({
  [`${name}_separator_style`]: { default: 'solid', ...styled },
  [`${name}_separator_width`]: { default: 1, ...styled },
  [`${name}_separator_color`]: { default: '#ECECEC', ...styled },
});

/** Its components need pages that components draw. */
function is_offered_on(page?: Root | null): boolean {
  // Without a page, or on one whose responsive version is 0 or less, the table is not offered. The
  // test comes first because the lines below call methods of the page.
  if (!page || page.get_responsive_version() <= 0) return false;
  const version: number = page.app().get_public_setting('kestro_version');
  // Version 21 is enough by itself, version 20 needs the page's upgrade property as well, and 19
  // fails. A setting that is missing fails both comparisons.
  return version >= 21 || (version === 20 && !!page.get_static_property('page_version_21_upgrade'));
}

/**
 * The undefined can_defer_drawing overrides what plain_element may bring. The parts of a table
 * inherit it, while Table sets the key to true again.
 */
const table_element: ElementDefinition = {
  ...plain_element,
  can_defer_drawing: undefined,
  supported_platforms: 'web',
  can_fit_width: true,
  can_fit_height: true,
  change_cursor_style_if_clickable: true,
};

/** A part that the editor names by its place, and that never leaves its table. */
const table_part: ElementDefinition = {
  ...table_element,
  is_pseudo: true,
  manual_wrapper: true,
  no_margins: true,
  not_draggable: true,
};

/** Shows a list on web pages, in columns that keep in line. */
export const Table: ElementDefinition = {
  ...table_element,
  display: 'Table',
  category: 'containers',
  glyph_id: 'table',
  list_order: 3,
  condition: is_offered_on,
  can_defer_drawing: true,
  can_have_children: true,
  is_restricted_container: true,
  standard_container_layout: 'table',
  field_names: {
    table_direction: { default: 'vertical', ...fixed },
    group_type: fixed,
    data_source: {},
    ...separator_fields('vertical'),
    ...separator_fields('horizontal'),
  },
  defaults: {
    width: NUM_DEFAULT_COLUMNS * DEFAULT_COLUMN_WIDTH,
    height: NUM_DEFAULT_ROWS_EDITOR * DEFAULT_REPEATING_ROW_HEIGHT + DEFAULT_HEADER_ROW_HEIGHT,
  },
  property_applications: [
    new Dimensions(),
    new Border(),
    new BoxShadow(),
    new Background(),
    new ResponsiveElement(),
    new PaddingFields(),
    new Opacity(),
  ],
  properties_for_new: {
    fit_width: true,
    single_width: false,
    min_width_css: '296px',
    min_height_css: '296px',
  },
  generate_default_children: new_table_parts,

  get_state_value: state_value_helper_for_list,
  get_messages: () => ['show_previous', 'show_next', 'go_to_page'],
  // The short list names these two among its ordinary messages; here they are kept apart from
  // those that show pages.
  get_private_messages: () => ['set_list_data', 'clear_list'],
  add_specific_messages(messages, element) {
    add_list_data_message(messages, element);
    messages.get_loading_status = loading_message;
  },
};

/** A column; in a horizontal table, a row. */
export const TableMainAxis: ElementDefinition = {
  ...table_part,
  no_thumbnail: true,
  hide_from_elements_tree: true,
  should_not_be_brought_to_front_when_selected: true,
  field_names: { axis_index: fixed },
  property_applications: [new ResponsiveElement()],
  // Counts the main axes of the same table, this one included. With three columns each can go; the
  // last one left has to stay.
  cant_delete: (axis) => getAxes(axis.parent(), 'TableMainAxis').length <= 1,
  generate_name: main_axis_name,
  get_type_display: axis_display,
  // The parent of an axis is the table itself, whose name leads, as in Orders's Column B.
  name_for_datasource: (axis: GenericElement) => makeName(axis.parent(), axis),
  compute_initial_properties: place_beside_neighbour,
};

/** What holds the cells: one row, or one for each item of the table's list. */
export const TableCrossAxis: ElementDefinition = {
  ...table_part,
  contains_group_data: true,
  can_have_children: true,
  is_restricted_container: true,
  standard_container_layout: 'table_cross_axis',
  no_thumbnail: true,
  events: ['ButtonClicked'],
  field_names: {
    axis_index: fixed,
    cross_axis_repeat: { default: false, ...fixed },
    fixed_number_repeating_axis: { default: false, ...fixed },
    fixed_number_repeating_axis_count: { default: 1 },
  },
  property_applications: [new ResponsiveElement(), new Opacity(), new Background()],
  is_repeating: is_repeating_axis,
  draws_own_children: is_repeating_axis,
  cant_delete: is_repeating_axis,
  // The opposite of the three tests above: a head can be referred to, but an axis that repeats has
  // a set of cells for each item, so there is no single one to mean.
  can_reference: (axis: GenericElement) => !is_repeating_axis(axis),
  generate_name: cross_axis_name,
  get_type_display: axis_display,
  name_for_datasource: (axis: GenericElement) => makeName(axis.parent(), axis),

  get_states: () => ['list_data'],
  get_messages: () => ['draw_till'],
  register(instance) {
    // Leaves just a mark on the instance, where the short list builds and attaches a layout
    // object.
    Object.assign(instance, { repeating_layout_type: 'Table' });
  },
  /** While the app runs, each item has cells of its own. */
  register_children(instance) {
    const { element } = instance;
    // Both conditions are needed. In the editor the cells of a repeating axis are registered once,
    // like any children, and an axis that does not repeat registers its cells in either mode.
    if (instance.run_mode() && is_repeating_axis(element)) return;
    instance._default_register_children(element.elements());
  },
};

/**
 * Stands in a cross axis and finds its column through cell_main_axis_id. It cannot be deleted or
 * resized by itself, but it is an ordinary container for what is put into it.
 */
export const TableCell: ElementDefinition = {
  ...table_part,
  display: 'Cell',
  always_visible: true,
  can_have_children: true,
  cant_delete: true,
  not_resizable: true,
  show_overflow_on_drag: true,
  field_names: { cell_main_axis_id: fixed },
  property_applications: [
    new ResponsiveContainer(),
    new PaddingFields(),
    new Opacity(),
    new Background(),
  ],
  generate_name: cell_name,
  // It has no data of its own.
  get_messages: () => ['reset_group'],
  answers: { reset_group: reset_inputs_and_groups },
  // Two steps up, from the cell to its cross axis and on to the table, so makeName gets the table
  // first, as it does for an axis. A cell without a parent passes undefined.
  name_for_datasource: (cell: GenericElement) => makeName(cell.parent()?.parent(), cell),
};
