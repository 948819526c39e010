/*
 * Defines a list that shows its entries in cells, a selectable variety that is also an input, and
 * the cell type of each. The selectable definitions spread the plain ones and replace what
 * selection changes. When an instance is registered, a layout object is built, given its source of
 * data and attached to the instance. The functions at the end build the records of the cell that a
 * new list starts with. Entries come from the data_source property or from typed text, as
 * choices_style decides.
 */
import type { ElementInstance } from '@/core/element_instance';
import { PaddingFields } from '@/core/property_applications/paddings';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { ResponsiveContainer } from '@/core/property_applications/sizes';
import { Background, Border, BoxShadow, Opacity } from '@/core/property_applications/surfaces';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { MessageSpec } from '@/lang/contracts/message';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { owned_watcher } from '@/lang/evaluation/instance_watchers';
import { by_id, type ElementRecord, element_record } from '@/lang/mobile_views/element_records';
import { or_throw } from '@/lib';
import { start_workflow_field_names } from './core_elements_utilities/element_workflows';
import { list_item, marks_cells_of_list } from './shared/list_item';
import { add_list_data_message, list_of, state_value_helper_for_list } from './shared/lists';
import { plain_element, press_events } from './shared/plain_element';
import { RepeatingGroupLayoutStyle } from './shared/repeating_layout';
import {
  add_selection_messages,
  entry_messages,
  follow_selected,
  is_valid_selection,
  starting_selection,
} from './shared/selections';

const ROWS_IN_EDITOR = 4;

const fixed = { no_states: true };
const styled = { in_style: true };

const sides = ['top', 'right', 'bottom', 'left'];
/**
 * For example, paddings(8) gives padding_top, padding_right, padding_bottom and padding_left, each
 * 8, ready to be spread into the defaults.
 */
const paddings = (value: number) =>
  Object.fromEntries(sides.map((side) => [`padding_${side}`, value]));

/**
 * Shared by both kinds of list. The source of data is settled before do_register runs, so
 * registration already finds the one it is to use; the editor's overrides come after it.
 */
function register(instance: ElementInstance): void {
  marks_cells_of_list(instance);
  const layout = new RepeatingGroupLayoutStyle({ instance });
  // A function and not a value, so the property is evaluated whenever the layout asks for its
  // data.
  layout.data_source = () => evaluate_property(instance, 'data_source');
  if (instance.get_static_property('choices_style') === 'static') {
    // Typed choices replace the source set above. The text is read through a watcher that belongs
    // to this instance, and the layout asks the watcher instead of the property.
    const choices = owned_watcher(instance, () => typed_choices(instance));
    layout.data_source = () => choices.get();
  }
  layout.do_register();
  Object.assign(instance, { repeating_group_layout: layout });
  // The editor's canvas repeats what is in the list, whatever its data are.
  if (or_throw().is_edit_mode()) {
    // Set on this one object, these take the place of what its class supplies and leave the
    // layouts of other lists alone.
    Object.assign(layout, { scroll_direction: () => 'vertical', rows: () => ROWS_IN_EDITOR });
  }
  // Ties the layout's life to the element's; without it the layout would not be told that its
  // element is gone.
  instance.on_destroy(() => layout.destroy());
}

/** One on each line. */
function typed_choices(instance: ElementInstance) {
  // A run of line breaks counts as one split, whichever kind they are. Three lines holding Tea,
  // nothing and an indented Milk become Tea and Milk: the split skips the empty line, trim removes
  // the indent, and the filter drops lines that held nothing but spaces. Duplicates are kept, and
  // so is the order.
  const lines = String(evaluate_property(instance, 'choices') ?? '').split(/[\r\n]+/);
  const texts = lines.map((line) => line.trim()).filter(Boolean);
  return or_throw().db_instance().static_list('text', texts);
}

function add_choices_message(messages: Record<string, MessageSpec>, element: GenericElement): void {
  // Typed choices are described as the list of choices. For dynamic ones undefined is passed,
  // which leaves the description to add_list_data_message.
  const is_dynamic = element.get_static_property('choices_style') === 'dynamic';
  add_list_data_message(messages, element, is_dynamic ? undefined : "'s list of choices");
}

/** Shows all entries of a list at once, in a grid. */
export const ShortList: ElementDefinition = {
  ...plain_element,
  display: 'Short List',
  category: 'containers',
  supported_platforms: 'mobile',
  is_list: true,
  is_restricted_container: true,
  standard_container_layout: 'short_list',
  can_have_children: true,
  draws_own_children: true,
  can_fit_height: true,
  events: press_events,
  get_orphaned_thumbnail_width: 300,
  field_names: {
    group_type: fixed,
    data_source: {},
    fixed_columns: { default: true, ...fixed, ...styled },
    choices_style: { default: 'dynamic', ...fixed },
    choices: { default: 'Choice 1', ...fixed },
    dynamic_type: fixed,
    columns: { default: 1, ...styled },
    spacing_type: { default: 'gap', ...fixed, ...styled },
    cell_min_height_css: { default: '40px', ...styled },
    cell_min_width_css: { default: '100px', ...styled },
    row_gap_shortlist: { default: 8, ...styled },
    column_gap_shortlist: { default: 8, ...styled },
    separator_style: { default: 'solid', ...fixed, ...styled },
    separator_width: { default: 1, ...fixed, ...styled },
    separator_color: { default: '#969696', ...fixed, ...styled },
    ...start_workflow_field_names,
  },
  defaults: { container_layout: 'column', ...paddings(8) },
  property_applications: [
    new Border(),
    new BoxShadow(),
    new Background(),
    new ResponsiveElement(),
    new ResponsiveContainer(),
    new PaddingFields(),
    new Opacity(),
  ],
  properties_for_new: {
    cell_min_height_css: '40px',
    min_height_css: '0px',
    min_width_css: '0px',
    fixed_columns: true,
  },
  // Has to stay behind a function: new_cell and new_caption are constants declared further down,
  // and calling them while this object is being built would throw a ReferenceError.
  generate_default_children: () =>
    by_id(new_cell('ShortListItem', 'Short List Item', new_caption())),

  get_states: () => ['list_data'],
  get_messages: () => ['set_list_data', 'clear_list'],
  get_state_value: state_value_helper_for_list,
  add_specific_messages: add_choices_message,
  register,
};

export const ShortListItem: ElementDefinition = {
  ...list_item,
  display: 'Short List Item',
  no_width: true,
  no_height: true,
  // Depends on the list and not on the cell. With the default spacing_type of gap the answer is
  // false, and so it is for a cell without a parent.
  no_border: (element) => element.parent()?.get_static_property('spacing_type') === 'separator',
  defaults: {
    border_style: 'solid',
    border_width: 1,
    border_roundness: 4,
    border_color: '#E6E6E6',
    ...paddings(12),
  },
};

/** A short list in which the user selects entries. */
export const SelectableList: ElementDefinition = {
  ...ShortList,
  display: 'Selectable List',
  category: 'input',
  is_input: true,
  field_names: {
    ...ShortList.field_names,
    select_type: { default: 'single', ...fixed },
    multi_select_type: { default: 'unlimited', ...fixed },
    exact_selection: {},
    range_selection_min: {},
    range_selection_max: {},
    mandatory: {},
    disabled: { default: false },
  },
  // Replaces the plain cell that the spread of ShortList would bring, so a new list starts with a
  // cell that reacts to selection.
  generate_default_children: () => by_id(new_selectable_cell()),

  get_state_value(element, state) {
    if (state !== 'list_data') return undefined;
    // Typed choices are lines of text, so their list is one of texts whatever dynamic_type says;
    // otherwise dynamic_type names the type of the entries.
    const is_typed = element.get_static_property('choices_style') === 'static';
    return list_of(is_typed ? 'text' : element.get_static_property('dynamic_type'));
  },
  // This replaces the builder that came with the spread, so the messages of the plain list have to
  // be added here by hand before those about the selection.
  add_specific_messages(messages, element) {
    add_choices_message(messages, element);
    add_selection_messages(messages, element);
  },
  register(instance) {
    // The bare name means the module's function above and not this method, so this is no
    // recursion.
    register(instance);
    // Follows the selection while the app runs; in the editor the list is registered like a plain
    // one.
    if (instance.run_mode()) follow_selected(instance);
  },
  get_starting_content: starting_selection,
  content_validated: is_valid_selection,
};

export const SelectableListItem: ElementDefinition = {
  ...ShortListItem,
  display: 'Selectable List Item',
  // Object.assign returns its target; void drops that, so the function returns nothing, like the
  // other builders of messages.
  add_specific_messages: (messages) => void Object.assign(messages, entry_messages),
};

/**
 * Builds a new record on each call, so two cells do not share one caption.
 */
const new_caption = () =>
  element_record('Text', 'Text', {
    text: 'item',
    fit_height: true,
    font_size: 16,
    line_height: 1.5,
    fit_width: true,
  });

const new_cell = (type: string, name: string, caption: ElementRecord) =>
  element_record(
    type,
    name,
    { container_layout: 'row', horiz_alignment: 'center', use_gap: 'true', gap: 4 },
    caption,
  );

const GREY = '#C7C7C7';

/** Shows by its colours whether it is selected, and whether it can be. */
function new_selectable_cell(): ElementRecord {
  const item = { type: 'ThisElement' };
  const ancestor = (ancestor_type: string) => ({
    type: 'ElementAncestor',
    properties: { ancestor_type, fetch_data: false },
  });
  const list = ancestor('SelectableList');
  // Pairs a question with the properties that go with it. For example, when(item, 'selected', ...)
  // asks the cell itself for its message selected, and when(list, 'is_disabled', ...) asks the
  // list around it.
  const when = (of: object, name: string, properties: object) => ({
    condition: { ...of, next: { type: 'Message', name }, is_slidable: false },
    properties,
  });
  // The text turns grey in two cases: the whole list is disabled, or just the cell that holds this
  // caption.
  const caption = {
    ...new_caption(),
    states: {
      0: when(list, 'is_disabled', { font_color: GREY }),
      1: when(ancestor('SelectableListItem'), 'is_disabled', { font_color: GREY }),
    },
  };
  const grey_border = { border_style: 'solid', border_color: GREY };
  // Takes is_slidable out of the condition. What remains is ThisElement followed by the message
  // is_disabled, and state 3 below is the one state here whose condition lacks that key.
  const { is_slidable: _, ...condition } = when(item, 'is_disabled', {}).condition;
  return {
    ...new_cell('SelectableListItem', 'Selectable List Item', caption),
    states: {
      0: when(list, 'isnt_valid', { border_color: 'var(--color_destructive_default)' }),
      1: when(item, 'selected', { border_color: 'var(--color_primary_default)' }),
      2: when(list, 'is_disabled', grey_border),
      3: { condition, properties: grey_border },
    },
  };
}
