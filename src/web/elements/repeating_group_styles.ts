/*
 * Turns the properties of a repeating group into CSS for the node around its cells and for the
 * cells themselves. The direction decides most: a wrapping row gets only gaps and alignment, while
 * a grid gets templates for fixed or filling tracks and automatic sizes along the way it scrolls.
 * The cell gets a minimum only where no track sets it, so the two functions must change together.
 */
import { FIXED_LAYOUT } from '@/constants/layouts';
import type { Css } from '@/core/child_css';
import { _get_separator_width } from '@/core/core_elements/shared/repeating_groups';
import type { ElementInstance } from '@/core/element_instance';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { is_fitting_height, is_fitting_width } from '@/lang/evaluation/element_props';
import {
  direction_of,
  has_fixed_columns,
  has_fixed_rows,
  is_masonry,
} from './repeating_group_grid';
import type { RepeatingGroupInstance } from './repeating_group_layout';

const is_set = (instance: ElementInstance, name: string): boolean =>
  !!instance.get_static_property(name);

/**
 * 8 becomes '8px', and no value becomes '0px'.
 */
const gap = (instance: ElementInstance, name: 'row' | 'column'): string =>
  `${evaluate_property(instance, `${name}_cell_gap`) ?? 0}px`;

/** Equal tracks, which grow with what they hold where the element does, too. */
const fixed_tracks = (count: number, fits: boolean): string =>
  `repeat(${count}, ${fits ? 'minmax(max-content, auto)' : 'minmax(0, 1fr)'})`;

/** As many as there is room for. */
const filling_tracks = (min: string | null, stretches: boolean): string =>
  `repeat(${stretches ? 'auto-fit' : 'auto-fill'}, minmax(${min ?? '1fr'}, 1fr))`;

/** Of a repeating group: how it lays out its cells. */
export function grid_style(instance: ElementInstance): Css {
  const direction = direction_of(instance);
  const has_masonry = is_masonry(instance);
  const runs = instance.run_mode();
  // A running masonry leaves out the row gap, because its cells bring it as padding at their top.
  const gaps = {
    'column-gap': gap(instance, 'column'),
    ...(!(has_masonry && runs) && { 'row-gap': gap(instance, 'row') }),
  };
  // Ends here, as a wrapping row has no tracks.
  if (direction === 'flex_row') {
    const stretches = is_set(instance, 'auto_fit_row');
    return { ...gaps, 'align-content': stretches ? 'stretch' : 'flex-start' };
  }
  // Other grids take the width of the separator as their gap, so 3 gives '3px' between cells in
  // both directions.
  return {
    ...(has_masonry ? gaps : { gap: `${_get_separator_width(instance.element)}px` }),
    ...rows_style(instance, has_masonry && runs),
    ...columns_style(instance),
    'grid-auto-flow': direction === 'vertical' ? 'row' : 'column',
  };
}

/**
 * follows_cells is true for a running masonry, whose rows take the height of their content and no
 * minimum.
 */
function rows_style(instance: ElementInstance, follows_cells: boolean): Css {
  if (has_fixed_rows(instance)) {
    const count = evaluate_property(instance, 'rows') ?? 0;
    // Two rows give 'repeat(2, minmax(0, 1fr))', or tracks that grow with their content if the
    // element fits its height.
    return { 'grid-template-rows': fixed_tracks(count, is_fitting_height(instance)) };
  }
  const min: string | null = evaluate_property(instance, 'cell_min_height_css');
  const stretches = is_set(instance, 'auto_fit_row');
  // Only a horizontal list gets here, since grid_style has dealt with the wrapping row. It has as
  // many rows as its height can take.
  if (direction_of(instance) !== 'vertical') {
    return { 'grid-template-rows': filling_tracks(min, stretches) };
  }
  if (stretches) return { 'grid-auto-rows': 'minmax(max-content, 1fr)' };
  // With '60px' a row never gets lower than its content, even where that is higher than 60.
  return {
    'grid-auto-rows': follows_cells ? 'max-content' : `minmax(max-content, ${min ?? '0px'})`,
  };
}

function columns_style(instance: ElementInstance): Css {
  if (has_fixed_columns(instance)) {
    const count = evaluate_property(instance, 'columns') ?? 0;
    return { 'grid-template-columns': fixed_tracks(count, is_fitting_width(instance)) };
  }
  const min: string | null = evaluate_property(instance, 'cell_min_width_css');
  const stretches = is_set(instance, 'auto_fit_column');
  if (direction_of(instance) !== 'horizontal') {
    return { 'grid-template-columns': filling_tracks(min, stretches) };
  }
  // In the fixed layout a column is as wide as the property says, whatever it holds.
  if (instance.element.container_layout() === FIXED_LAYOUT) {
    return { 'grid-auto-columns': min ?? undefined };
  }
  if (stretches) return { 'grid-auto-columns': 'minmax(max-content, 1fr)' };
  return { 'grid-auto-columns': `minmax(max-content, ${min ?? '0px'})` };
}

/** Of its cells. */
export function cell_style(given: ElementInstance): Css {
  const instance: RepeatingGroupInstance = given as RepeatingGroupInstance;
  const direction = direction_of(instance);
  const is_flex = direction === 'flex_row';
  // An empty string leaves the size to the tracks: a vertical list already has its least width in
  // its columns.
  return {
    'min-width':
      has_fixed_columns(instance) || direction === 'vertical' ? '' : least(instance, 'width'),
    'min-height':
      has_fixed_rows(instance) || direction === 'horizontal' ? '' : least(instance, 'height'),
    ...(is_masonry(instance) && { 'padding-top': gap(instance, 'row') }),
    'box-sizing': is_flex ? 'border-box' : 'content-box',
    ...(is_flex && { 'flex-grow': is_set(instance, 'auto_fit_column') ? 1 : 0 }),
  };
}

/** A share is one of the element, which a grid can't tell of cells that it makes as they come. */
function least(instance: RepeatingGroupInstance, dimension: 'width' | 'height'): string {
  const css: string = evaluate_property(instance, `cell_min_${dimension}_css`) ?? '';
  // Cells of a wrapping row can keep a percentage, which the browser takes of the node around
  // them.
  if (direction_of(instance) === 'flex_row' || !css.includes('%')) return css;
  const fits = dimension === 'width' ? is_fitting_width(instance) : is_fitting_height(instance);
  // The element's size depends on its cells here, so a share of it would depend on itself.
  if (fits) return '';
  // The pixels are right for the present size only, so the layout has to follow resizes.
  instance.repeating_group_layout?.register_resize();
  const node = instance.drawn_node;
  const whole = (dimension === 'width' ? node?.width() : node?.height()) ?? 0;
  const share = Math.max(Number.parseInt(css, 10) || 0, 1);
  // 33% of 250 is 82.5 and becomes '82px'; rounding down keeps the cells from needing more than
  // the whole. Decimals of the percentage are cut off before. Until the node is drawn, the result
  // is '0px'.
  return `${Math.floor((whole * share) / 100)}px`;
}
