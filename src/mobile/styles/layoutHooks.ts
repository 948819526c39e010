/*
 * Turns an element's properties into the styles that place it in its parent and lay out its
 * children, and passes on the measured size of its view. Placement starts from the parent's
 * layout: rows, columns and lists go through `in_line`, which settles width, then height, then
 * margins, while a fixed parent takes plain coordinates. `placement_style` joins the result to the
 * transitions that move it. Sizes come from layout events, from a reading after each draw and from
 * a watcher, and all of them pass through `tell`, which decides whether they count.
 */
import { useEffect, useLayoutEffect } from 'react';
import type { HostInstance, LayoutChangeEvent } from 'react-native';
import type { ElementInstance } from '@/core/element_instance';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import * as sizes from '@/lang/evaluation/element_props';
import { in_wrapping_row } from '@/platform/layout_rules';
import { has_size, watch_size } from '@/platform/view_size';
import { follows_content } from '../follows_content';
import { useLook } from '../hooks/look';
import { getBorderStyle } from './borders';
import { follow_width, tell_size } from './measured';
import { applyElementLayoutTransitions } from './movements';
import { read, type Style, type StyleRule } from './rules';
import { useRule } from './transitions';

/** A length in percent stays as it is; one in pixels becomes the number of whole points. */
export function convertLength(length: string | null | undefined): string | number | undefined {
  if (length == null) return undefined;
  // Cut, not rounded: '12.7px' gives 12, while '50%' stays a string.
  return length.endsWith('%') ? length : Number.parseInt(length, 10);
}

interface Margins {
  margin_top?: number;
  margin_right?: number;
  margin_bottom?: number;
  margin_left?: number;
}

/**
 * Writes into the style it is given. A margin of 0 leaves no key, so a margin that the style had
 * before would stay.
 */
export function applyMargin(margins: Margins, style: Style): void {
  if (margins.margin_top) style.marginTop = margins.margin_top;
  if (margins.margin_right) style.marginRight = margins.margin_right;
  if (margins.margin_bottom) style.marginBottom = margins.margin_bottom;
  if (margins.margin_left) style.marginLeft = margins.margin_left;
}

/** How the parent's layout places and sizes the element. */
export function getElementLayoutStyle(instance: ElementInstance): Style {
  // Without a parent the layout is undefined, which ends in the default case: no placement at all.
  const layout = instance.parent()?.element.container_layout();
  switch (layout) {
    case 'row':
      return in_wrapping_row(in_line(instance, 'row', read(instance, 'vert_alignment')));
    case 'app_bar':
      return in_line(instance, 'row', read(instance, 'vert_alignment'));
    case 'column':
      return in_line(instance, 'column', read(instance, 'horiz_alignment'));
    // No alignment is read here, so a child of free width is neither stretched nor moved to a
    // side, and has its width counted out unless the parent follows its content.
    case 'short_list':
      return in_line(instance, 'column', undefined);
    // Margins and limits play no part here.
    case 'fixed':
      return {
        position: 'absolute',
        top: read(instance, 'top'),
        left: read(instance, 'left'),
        width: instance.element.get_width(),
        height: instance.element.get_height(),
      };
    default:
      return {};
  }
}

function in_line(
  instance: ElementInstance,
  direction: 'row' | 'column',
  alignSelf: Style['alignSelf'],
): Style {
  const { element } = instance;
  const has_fixed_ratio = element.has_fixed_aspect_ratio();
  const fits_width = sizes.is_fitting_width(instance);
  const fills_width = sizes.is_filling_width(instance) || element.no_width();
  const fits_height = sizes.is_fitting_height(instance);
  // Free means that the width neither fits the content nor fills the parent; only then does it
  // matter whether the parent follows its content.
  const is_free = !fits_width && !fills_width;
  const follows = is_free && follows_content(instance.parent());
  const fills_height = sizes.is_filling_height(instance);

  const style = {
    alignSelf,
    minWidth: convertLength(sizes.min_width_css(instance)),
    maxWidth: convertLength(sizes.max_width_css(instance)),
    flexShrink: 0,
  } as Style;
  // With a fixed ratio no limits are set on the height, and below no height either unless it fits
  // or fills, so nothing here works against the ratio.
  if (!has_fixed_ratio) {
    style.minHeight = convertLength(sizes.min_height_css(instance)) as Style['minHeight'];
    style.maxHeight = convertLength(sizes.max_height_css(instance)) as Style['maxHeight'];
  }
  const margins = {
    margin_top: read(instance, 'margin_top'),
    margin_right: read(instance, 'margin_right'),
    margin_bottom: read(instance, 'margin_bottom'),
    margin_left: read(instance, 'margin_left'),
  };

  if (fits_width) {
    style.width = 'auto';
    // A long text ends with its row.
    if (direction === 'row') style.flexShrink = 1;
  } else if (fills_width) style.width = '100%';
  else if (follows) Object.assign(style, width_among_others(style, direction));
  else if (direction === 'row') {
    // Starts from the minimum and takes an equal share of what is left: two such elements with a
    // minimum of 100 in a row of 300 become 150 each, if no maximum stops them.
    style.width = style.minWidth;
    style.flexGrow = 1;
  } else {
    // Stretching leaves room for the margins by itself, and up to a maximum it still stands at the
    // start. Any other alignment would be lost by it, so there the width has to be given.
    if (alignSelf === 'flex-start') style.alignSelf = 'stretch';
    style.width =
      style.alignSelf === 'stretch'
        ? 'auto'
        : width_between(instance, (margins.margin_left ?? 0) + (margins.margin_right ?? 0));
  }

  if (fits_height) style.height = 'auto';
  else if (fills_height) style.height = '100%';
  else if (!has_fixed_ratio) {
    // In a column the element grows into the free height. In a row a stretched one gets its height
    // from the row, and any other falls back to its minimum.
    style.height = 'auto';
    if (direction === 'column') style.flexGrow = 1;
    else if (style.alignSelf !== 'stretch') style.height = style.minHeight;
  }
  applyMargin(margins, style);
  return style;
}

/** Where the others in the container, and the element itself, make the width there is. */
function width_among_others(
  { alignSelf, maxWidth }: Style,
  direction: 'row' | 'column',
): Partial<Style> {
  // In a row the content decides, but the element may give way when the others need room.
  if (direction === 'row') return { width: 'auto', flexShrink: 1 };
  // What is stretched up to a limit would stand at the start.
  const is_placed = maxWidth !== undefined && alignSelf !== 'flex-start';
  // With a maximum of 200, 'center' stays 'center'; without a maximum, or at 'flex-start', it
  // becomes 'stretch'.
  return { width: 'auto', alignSelf: is_placed ? alignSelf : 'stretch' };
}

/** All of the parent's width that its own edges and the element's margins leave. */
function width_between(instance: ElementInstance, margins: number): Style['width'] {
  const parent = instance.parent();
  // A width of 100% doesn't count the element's own margins, so with margins it would stick out of
  // the parent.
  if (!margins || !parent) return '100%';
  const padding = (read(parent, 'padding_left') ?? 0) + (read(parent, 'padding_right') ?? 0);
  const border = getBorderStyle(parent);
  const { borderWidth = 0 } = border;
  // A side's own border goes before the common one, even when it is 0.
  const borders =
    (border.borderLeftWidth ?? borderWidth) + (border.borderRightWidth ?? borderWidth);
  // A parent 300 wide with paddings of 10 and 10, borders of 1 and 1 and margins of 20 in all
  // leaves 258. Never below 0, however large the margins.
  return Math.max(0, follow_width(parent) - padding - borders - margins);
}

/** The transitions that move the placement, in the order that their application counts on. */
export function useElementLayoutTransitions({ element }: ElementInstance): string[] {
  // A fixed dimension names its one property twice, in place of minimum and maximum, so the list
  // has eight entries either way and the margins keep their positions.
  const of = (dimension: 'width' | 'height') =>
    element.is_fixed_dimension(dimension)
      ? [`${dimension}_css`, `${dimension}_css`]
      : [`min_${dimension}_css`, `max_${dimension}_css`];
  return [
    ...of('width'),
    ...of('height'),
    'margin_top',
    'margin_right',
    'margin_bottom',
    'margin_left',
  ];
}

export const placement_style: StyleRule = {
  get: getElementLayoutStyle,
  moves: {
    watched: () => ResponsiveElement.properties,
    keys: useElementLayoutTransitions,
    // Looked up when it is asked for, not while this module loads, so the import need not be ready
    // by then.
    get apply() {
      return applyElementLayoutTransitions;
    },
  },
};

export const useElementLayoutStyle = (instance: ElementInstance): Style =>
  useRule(instance, placement_style);

/** How the element lays out its children. */
export function getContainerStyle(instance: ElementInstance): Style {
  const layout = instance.element.container_layout();
  // Other layouts add nothing to the container's style.
  if (layout !== 'row' && layout !== 'column' && layout !== 'short_list') return {};
  const style: Style = {
    flexDirection: layout === 'row' ? 'row' : 'column',
    flexWrap: layout === 'row' ? 'wrap' : 'nowrap',
    alignContent: 'stretch',
  };
  // A short list stops here: it takes neither an alignment nor gaps from the properties.
  if (layout === 'short_list') return style;
  const is_row = layout === 'row';
  style.justifyContent = read(
    instance,
    is_row ? 'container_horiz_alignment' : 'container_vert_alignment',
  );
  // In a row `rowGap` separates the wrapped lines, in a column the children themselves;
  // `columnGap` matters only where children stand side by side.
  if (read(instance, 'use_gap')) {
    style.rowGap = read(instance, 'row_gap');
    if (is_row) style.columnGap = read(instance, 'column_gap');
  }
  return style;
}

export const useContainerStyle = (instance: ElementInstance): Style | undefined =>
  useLook(instance, getContainerStyle);

export type LayoutCallback = (event: LayoutChangeEvent) => void;
interface Sizing {
  onLayout?: LayoutCallback;
}
/**
 * Shared by all views that need no layout event, so it must not be written to.
 */
const unmeasured: Sizing = {};

/** A ref of either kind: of React, or for the UI thread. */
export interface ViewRef {
  current: HostInstance | null;
}

/**
 * What to add to the element's view, so that its size becomes known to those who ask for it, and to
 * the callback.
 */
export function useSizingLayout(
  instance: ElementInstance,
  viewRef: ViewRef,
  callback?: LayoutCallback,
): Sizing {
  useMeasuring(instance, viewRef, instance.is_asked('run_on_layout'));
  return sizing_of(instance, viewRef, callback);
}

export function sizing_of(
  instance: ElementInstance,
  viewRef: ViewRef,
  callback?: LayoutCallback,
): Sizing {
  // A callback alone is enough to listen, and then the size is told as well, even if nobody asked
  // for it.
  if (!callback && !instance.is_asked('run_on_layout')) return unmeasured;
  const onLayout = (event: LayoutChangeEvent) => {
    const { width, height } = event.nativeEvent.layout;
    tell(instance, viewRef, width, height);
    callback?.(event);
  };
  return { onLayout };
}

/** After each draw, since what stands in the element may need its size in the same frame. */
export function useMeasuring(instance: ElementInstance, viewRef: ViewRef, is_asked: boolean): void {
  useLayoutEffect(() => {
    // Checked inside the effect, since the hook itself has to be called at every draw.
    if (!is_asked) return;
    // To read it has everything laid out.
    const { offsetWidth = 0, offsetHeight = 0 } = viewRef.current ?? {};
    // Where there is no view, both sizes are 0; `tell` lets that through only as long as no size
    // is known.
    tell(instance, viewRef, offsetWidth, offsetHeight);
  });
  useEffect(() => {
    const hear = (width: number, height: number) => tell(instance, viewRef, width, height);
    // What `watch_size` returns serves as the effect's cleanup, which React calls before the
    // effect runs again and when the component goes.
    if (is_asked && viewRef.current) return watch_size(viewRef.current, hear);
  }, [instance, viewRef, is_asked]);
}

function tell(instance: ElementInstance, viewRef: ViewRef, width: number, height: number): void {
  // The first size passes whatever it is, even 0 by 0. After the key has turned, a size passes
  // only while the view exists and `has_size` holds for it, so the last one told stays in force
  // when the view is gone.
  const is_known = instance.setup_sizing_key.is_turned();
  if (!is_known || (viewRef.current && has_size(viewRef.current))) {
    tell_size(instance, width, height);
  }
}
