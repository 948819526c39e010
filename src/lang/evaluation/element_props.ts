/*
 * Works out how an instance's width and height behave: whether each fills the space it gets or
 * fits its content, and which CSS minimum and maximum bound it. The answers combine what the
 * element's type permits, the instance's static properties and the layout of the parent. Private
 * helpers take the dimension as an argument, so both follow the same rules, and the exported size
 * functions treat elements of the older engine, those without `uses_css_responsive`, apart.
 * Nothing is stored between calls.
 */
import { DIMENSION_TO_CROSS_AXIS, FIXED_LAYOUT, get_functional_layout } from '@/constants/layouts';
import { evaluate_property } from './element_eval';
import { font_face_of } from './fonts';
import type { Instance } from './instance';

/** The font of the instance as one text, family and weight; empty when it has none. */
export const get_font_face = (instance: Instance) => font_face_of(instance, evaluate_property);

type Dimension = 'width' | 'height';

/** An element may be of one size although its type lets it fit or fill. */
const is_single = (instance: Instance, dimension: Dimension) =>
  !!instance.get_static_property(`single_${dimension}`);
/**
 * The single flag counts for its own dimension: with `single_width` set, a type that fills both
 * ways still fills its height.
 */
const only_fills = (instance: Instance, dimension: Dimension) =>
  instance.element[`only_fixed_or_fill_${dimension}`]() && !is_single(instance, dimension);
const only_fits = (instance: Instance, dimension: Dimension) =>
  instance.element[`only_fixed_or_fit_${dimension}`]() && !is_single(instance, dimension);
const has_no_width = (instance: Instance, dimension: Dimension) =>
  dimension === 'width' && instance.element.no_width();

const is_filling = (dimension: Dimension) => (instance: Instance) =>
  instance.element.uses_css_responsive() && only_fills(instance, dimension);
export const is_filling_width = is_filling('width');
export const is_filling_height = is_filling('height');

export function is_fitting_width(instance: Instance): boolean {
  const { element } = instance;
  if (!element.uses_css_responsive()) return false;
  // Asked before the layout, so such a type fits its width even in a parent where `layout_for`
  // would answer 'none'.
  if (only_fits(instance, 'width') && !element.no_width()) return true;
  const layout = layout_for(instance, 'width');
  if (layout === 'none') return false;
  const is_stretched = instance.get_static_property('horiz_alignment') === 'stretch';
  // Stretching matters across the layout alone. In a column a stretched element with `fit_width`
  // does not fit its width; in a row the same alignment changes nothing.
  return element.fit_width() && !(layout === 'cross' && is_stretched);
}

/** Where nothing is said, a height follows its content, other than a width. */
export function is_fitting_height(instance: Instance): boolean {
  const { element } = instance;
  // For the older engine the height fits, whereas `is_fitting_width` answers false for it.
  if (!element.uses_css_responsive() || only_fits(instance, 'height')) return true;
  const layout = layout_for(instance, 'height');
  if (layout !== 'cross') return layout === 'free' && element.fit_height();
  const is_stretched = instance.get_static_property('vert_alignment') === 'stretch';
  // Across the layout `fit_height` is not consulted: in a row, an element that can fit does so
  // unless it is stretched or of a single height.
  return !is_single(instance, 'height') && !is_stretched;
}

/** How the parent's layout lets the element fit its content: not at all, across it, or as it likes. */
function layout_for(instance: Instance, dimension: Dimension): 'none' | 'cross' | 'free' {
  const { element } = instance;
  if (!element[`can_fit_${dimension}`]() || element.force_fixed()) return 'none';
  const layout = get_functional_layout(element.parent()?.container_layout() ?? '');
  if (layout === DIMENSION_TO_CROSS_AXIS[dimension]) return 'cross';
  return layout === FIXED_LAYOUT ? 'none' : 'free';
}

type Length = string | undefined;

/**
 * The loose comparison catches null and undefined but lets 0 through, which becomes '0px'.
 */
const in_pixels = (size: number | null | undefined): Length =>
  size == null ? undefined : `${size}px`;

/** Whether sizes may vary is one answer for both dimensions. */
const is_variable = ({ element }: Instance) =>
  element.can_be_variable_width() && !element.force_fixed();

function min_css(instance: Instance, dimension: Dimension): Length {
  // Stored limits do not count for a flexible dimension: a `min_width_css` of '10%' on a type that
  // fills still gives '0px'.
  const is_flexible = only_fills(instance, dimension) || only_fits(instance, dimension);
  if (is_flexible || has_no_width(instance, dimension)) return '0px';
  // When sizes may not vary, minimum and maximum are both the own size, so a height of 20 is held
  // between '20px' and '20px'.
  return is_variable(instance) ? stored_min(instance, dimension) : own_size(instance, dimension);
}

/** Nothing when there is no limit. */
function max_css(instance: Instance, dimension: Dimension): Length {
  // Comes before the test for fitting, so an element without a width is bounded by '100%' even if
  // its type only fits.
  if (only_fills(instance, dimension) || has_no_width(instance, dimension)) return '100%';
  if (only_fits(instance, dimension)) return undefined;
  if (!is_variable(instance)) return own_size(instance, dimension);
  // A single size repeats the minimum as the maximum: '10%' and '50%' stored with `single_width`
  // give '10%' for both.
  return is_single(instance, dimension)
    ? stored_min(instance, dimension)
    : (evaluate_property(instance, `max_${dimension}_css`) ?? undefined);
}

const stored_min = (instance: Instance, dimension: Dimension): Length =>
  evaluate_property(instance, `min_${dimension}_css`) ?? '0px';
const own_size = ({ element }: Instance, dimension: Dimension) =>
  in_pixels(dimension === 'width' ? element.get_width() : element.get_height());

export function min_width_css(instance: Instance): Length {
  const { element } = instance;
  return element.uses_css_responsive()
    ? min_css(instance, 'width')
    : in_pixels(element.get_min_width());
}
export function max_width_css(instance: Instance): Length {
  const { element } = instance;
  return element.uses_css_responsive()
    ? max_css(instance, 'width')
    : in_pixels(element.get_max_width());
}
/**
 * The older engine gets no height limits here, whatever is stored, while its width limits come
 * from the element in pixels.
 */
export const min_height_css = (instance: Instance): Length =>
  instance.element.uses_css_responsive() ? min_css(instance, 'height') : '0px';
export const max_height_css = (instance: Instance): Length =>
  instance.element.uses_css_responsive() ? max_css(instance, 'height') : undefined;
