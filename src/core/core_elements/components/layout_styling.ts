/*
 * Works out the CSS that places an element in its parent and, apart from that, the CSS by which it
 * arranges its own children. Both look up an entry in LAYOUT_PROPERTIES, the first by the parent's
 * layout and the second by the element's own. The properties that the entry names are then read
 * from the instance and handed to a function that makes the style. A layout without an entry gives
 * an empty style.
 */
import { FIXED_LAYOUT } from '@/constants/layouts';
import type { ChildLayoutRecord, Css } from '@/core/child_css';
import type { ElementInstance } from '@/core/element_instance';
import { container_properties, LAYOUT_PROPERTIES, margin_properties } from '@/core/layout_css';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import * as sizes from '@/lang/evaluation/element_props';

/** Properties of the element, under the names that a layout gives them. */
const read = (instance: ElementInstance, names: Readonly<Record<string, string>>) =>
  Object.fromEntries(
    Object.entries(names).map(([name, as]) => [as, evaluate_property(instance, name)]),
  );

/**
 * Each margin keeps its own name, which lets the same reader serve margins and the properties of a
 * layout.
 */
const margins = Object.fromEntries(margin_properties.map((name) => [name, name]));

/** Places and sizes the element inside its parent. */
export function layoutStyling(instance: ElementInstance): Css {
  const parent = instance.parent();
  if (!parent) return {};
  const layout = parent.element.container_layout() ?? '';
  const entry = LAYOUT_PROPERTIES[layout];
  if (!entry) return {};
  // Later spreads win: a property that the layout's entry names replaces a size, flag or margin of
  // the same name above it.
  const child = {
    ...(layout === FIXED_LAYOUT ? designed_size(instance) : css_sizes(instance)),
    fit_width: sizes.is_fitting_width(instance),
    fit_height: sizes.is_fitting_height(instance),
    has_fixed_aspect_ratio: instance.element.has_fixed_aspect_ratio(),
    is_group: is_group(instance),
    scrolls: !!instance.get_static_property('overflow_scroll'),
    ...read(instance, margins),
    ...read(instance, entry.element_properties),
  };
  const style = entry.css_func(child);
  // The size limits are replaced only after the layout has made its style, so they override what
  // it said of them.
  return instance.element.uses_css_responsive() ? style : with_older_sizes(instance, style);
}

/** Lists scroll instead, and tables have sizes of their own. */
const is_group = ({ element }: ElementInstance): boolean =>
  !element.draws_own_children() &&
  ['row', 'column', 'relative'].includes(element.container_layout() ?? '');

/**
 * Equal limits pin the size: a width of 120 gives 120px as both minimum and maximum.
 */
function designed_size({ element }: ElementInstance): ChildLayoutRecord {
  const width = `${element.get_width()}px`;
  const height = `${element.get_height()}px`;
  return { min_width: width, max_width: width, min_height: height, max_height: height };
}

const css_sizes = (instance: ElementInstance): ChildLayoutRecord => ({
  min_width: sizes.min_width_css(instance),
  max_width: sizes.max_width_css(instance),
  min_height: sizes.min_height_css(instance),
  max_height: sizes.max_height_css(instance),
});

/** Of a type that sizes itself, only the width has limits; the designed size holds while it is edited. */
function with_older_sizes(instance: ElementInstance, style: Css): Css {
  const { element } = instance;
  const max_width = element.get_max_width();
  // The layout's height is taken out here. While the app runs none takes its place; otherwise the
  // designed height does, and a flex-grow of 0 keeps the element from stretching past its designed
  // size.
  const { height, ...others } = style;
  return {
    ...others,
    'min-width': `${element.get_min_width()}px`,
    'max-width': max_width === undefined ? '' : `${max_width}px`,
    'min-height': '',
    'max-height': '',
    ...(!instance.run_mode() && {
      width: `${element.get_width()}px`,
      height: `${element.get_height()}px`,
      'flex-grow': 0,
    }),
  };
}

/** How the element lays out its children. */
export function containerLayoutStyling(instance: ElementInstance): Css {
  // Without a layout the lookup uses an empty name, as it does for a parent above.
  const entry = LAYOUT_PROPERTIES[instance.element.container_layout() ?? ''];
  return entry ? container_properties(read(instance, entry.container_properties)) : {};
}
