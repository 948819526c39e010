/*
 * Declares the fields that place and size an element inside its parent, and works out which CSS
 * properties animate when one of them has a transition. That map is computed per element, because
 * it depends on the type's use of insets, the parent's layout and the element's own single and fit
 * flags. Separate tests then decide, per dimension, whether the single size or the two limits have
 * a transition. The list passed last narrows uses_properties to the four margins and six sizes, so
 * the other fields do not count among the properties that the styles depend on.
 */
import type { GenericElement } from '@/lang/elements/GenericElement';
import { get_margin_properties } from './margins';
import { application, type TransitionProperties } from './PropertyApplication';

type Dimension = 'width' | 'height';

/**
 * Each margin is paired with the dimension it takes room from: top and bottom with height, right
 * and left with width.
 */
const sides = [
  ['top', 'height'],
  ['right', 'width'],
  ['bottom', 'height'],
  ['left', 'width'],
] as const;

/** What the editor's property panel shows among the fields. */
const edit_only = { no_states: true, only_edit_mode: true };
const only_by_author = { no_states: true, no_plugin: true };
const alignment = { no_states: false, no_plugin: true };

/**
 * Takes the dimension first and the element later, so the table of conditions can hold a ready
 * test for each field.
 */
const has_single = (dimension: Dimension) => (element: GenericElement) =>
  !!element.get_static_property(`single_${dimension}`);
/**
 * The exact opposite of has_single: per dimension either the single size passes or both limits do,
 * never all three.
 */
const has_limits = (dimension: Dimension) => (element: GenericElement) =>
  !has_single(dimension)(element);

/** Without a size of its own, an element aligned to its parent grows when its margins shrink. */
function takes_what_margins_leave(element: GenericElement, dimension: Dimension): boolean {
  return (
    element.parent()?.get_static_property('container_layout') === 'relative' &&
    !element.get_static_property(`single_${dimension}`) &&
    !element.get_static_property(`fit_${dimension}`)
  );
}

/**
 * For an element without single or fit flags in a relative parent, margin_left gives
 * ['margin-left', 'width']; with fit_width set it gives plain 'margin-left'.
 */
function transition_properties(element: GenericElement): TransitionProperties {
  // Insets are named by the bare side, such as 'top', and never bring a size with them.
  const uses_inset = !!element.E.uses_inset_instead_of_margin;
  const margins = sides.map(([side, dimension]) => {
    const name = uses_inset ? side : `margin-${side}`;
    const moves_size = !uses_inset && takes_what_margins_leave(element, dimension);
    return [`margin_${side}`, moves_size ? [name, dimension] : name];
  });
  // The single sizes map to both limits, so a change of width_css animates min-width and max-width
  // together.
  return {
    ...Object.fromEntries(margins),
    min_width_css: 'min-width',
    max_width_css: 'max-width',
    width_css: ['min-width', 'max-width'],
    min_height_css: 'min-height',
    max_height_css: 'max-height',
    height_css: ['min-height', 'max-height'],
  };
}

/** The place and size of an element in its parent's layout: nearly every type has it. */
export const ResponsiveElement = application(
  'ResponsiveElement',
  {
    apply_once: true,
    not_in_style: true,
    properties_for_new: { collapse_when_hidden: true },
    field_names: {
      ...get_margin_properties(),
      parent_container_type_label: edit_only,
      margin_label: edit_only,
      padding_label: edit_only,
      nonant_alignment: { default: 'aa', ...alignment },
      vert_alignment: { default: 'flex-start', ...alignment },
      horiz_alignment: { default: 'flex-start', ...alignment },
      flex_move_first: edit_only,
      flex_move_prev: edit_only,
      flex_move_next: edit_only,
      flex_move_last: edit_only,
      single_width: { default: false, ...only_by_author },
      fit_width: { default: false, no_states: true },
      forced_fit_width_label: edit_only,
      min_width_css: { default: '0px', no_states: false },
      max_width_css: { default: null, no_states: false, allow_empty_condition: true },
      width_css: { ...only_by_author },
      single_height: { default: false, ...only_by_author },
      fit_height: { default: false, no_states: true },
      forced_fit_height_label: edit_only,
      min_height_css: { default: '0px', no_states: false },
      max_height_css: { default: null, no_states: false, allow_empty_condition: true },
      height_css: { ...only_by_author },
      use_aspect_ratio: { default: false, ...only_by_author },
      aspect_ratio_width: { default: 1, ...only_by_author },
      aspect_ratio_height: { default: 1, ...only_by_author },
      aspect_ratio_warning: edit_only,
      width_preview: edit_only,
      height_preview: edit_only,
      collapse_when_hidden: { default: false, no_states: true },
      order: { default: 0, ...only_by_author },
    },
    transition_properties,
    transition_conditions: {
      min_width_css: has_limits('width'),
      max_width_css: has_limits('width'),
      width_css: has_single('width'),
      min_height_css: has_limits('height'),
      max_height_css: has_limits('height'),
      height_css: has_single('height'),
    },
  },
  [
    'margin_top',
    'margin_right',
    'margin_bottom',
    'margin_left',
    'min_width_css',
    'max_width_css',
    'min_height_css',
    'max_height_css',
    'width_css',
    'height_css',
  ],
);
