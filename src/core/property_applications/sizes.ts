import { application } from './PropertyApplication';

/**
 * Where an element stands and how large it is belongs to the element alone. A style that carried it
 * would win over elements of old versions, also with nothing in it.
 */
const own = { prop_not_in_style: true };
const fixed = { no_states: true, ...own };
const place = { top: { default: 0, ...fixed }, left: { default: 0, ...fixed }, zindex: fixed };
const size = { width: fixed, height: fixed };
/** In percent of the width that the author drew. */
const min_width = { default: 30, ...fixed };

/** Size and place, of elements that can be resized. */
export const Dimensions = application('Dimensions', {
  field_names: {
    ...place,
    ...size,
    min_width,
    fixed_width: { default: false, ...fixed },
    use_max_width: { default: false, ...fixed },
    max_width: { default: 100, optional: true, ...fixed },
    responsive_alignment: { default: 'center', ...fixed },
    responsive_show: fixed,
    responsive_show_width: fixed,
    collapse_margin: { default: 0, optional: true, ...fixed },
  },
});

/** Of elements without a place in a parent. */
export const ShortDimensions = application('ShortDimensions', {
  field_names: size,
});

export const PositionOnly = application('PositionOnly', { field_names: place });

/** Of the older web layout. */
export const MinWidth = application('MinWidth', { field_names: { min_width } });

/** Of pages, views and reusable elements. */
export const RootSizing = application('RootSizing', {
  field_names: {
    default_width: fixed,
    min_width_px: { default: 0, ...fixed },
    min_height_px: { default: 0, ...fixed },
  },
});

/** How a container lays out its children. */
export const ResponsiveContainer = application('ResponsiveContainer', {
  field_names: {
    container_layout: { default: 'fixed', ...fixed },
    container_horiz_alignment: { default: 'flex-start', no_plugin: true, ...own },
    container_vert_alignment: { default: 'flex-start', no_plugin: true, ...own },
    use_gap: { default: false, ...fixed },
    row_gap: { default: 0, ...own },
    column_gap: { default: 0, ...own },
  },
  transition_properties: { row_gap: 'row-gap', column_gap: 'column-gap' },
});
