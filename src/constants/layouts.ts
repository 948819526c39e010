/** A container's layout in which its children keep the place that the author gave them. */
export const FIXED_LAYOUT = 'fixed';
export const FLEX_LAYOUTS = ['row', 'column'];
export const NON_FIXED_LAYOUTS = ['row', 'column', 'relative'];

/** The layout in which a dimension lies across the direction of the children. */
export const DIMENSION_TO_CROSS_AXIS = { width: 'column', height: 'row' } as const;

/** The classes of the layouts that authors choose from. */
export const CONTAINER_CLASSES = 'fixed relative flex row column';

export const LAYOUT_NAMES = {
  column: 'Column',
  row: 'Row',
  relative: 'Align to parent',
  fixed: 'Fixed',
};
export const MOBILE_LAYOUT_NAMES = { column: 'Column', row: 'Row', fixed: 'Fixed' };

export const ROW_HORIZ_ALIGNMENTS = {
  'flex-start': 'Left-aligned',
  center: 'Centered',
  'flex-end': 'Right-aligned',
  'space-around': 'Space around',
  'space-between': 'Space between',
};
export const COL_VERT_ALIGNMENT_OPTIONS = {
  'flex-start': 'Top-aligned',
  center: 'Centered',
  'flex-end': 'Bottom-aligned',
};
export const COL_VERT_ALIGNMENTS = {
  ...COL_VERT_ALIGNMENT_OPTIONS,
  'space-around': 'Space around',
  'space-between': 'Space between',
};

/** What an element that is laid out like a button has beside the usual layout properties. */
export const BUTTON_PROPERTIES = [
  'button_horiz_alignment',
  'button_vert_alignment',
  'button_single_item_vert_alignment',
  'gap',
];
/** What the cell of a list takes from the list instead of from itself. */
export const CONTAINER_PROPERTIES = [
  'container_layout',
  'container_horiz_alignment',
  'container_vert_alignment',
  'use_gap',
  'row_gap',
  'column_gap',
];

/** Layouts of special containers, by the one whose rules they follow. */
const acts_as = new Map([['app_bar', 'row']]);

export const get_functional_layout = (layout: string) => acts_as.get(layout) ?? layout;
