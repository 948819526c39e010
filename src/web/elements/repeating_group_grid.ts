import type { ElementInstance } from '@/core/element_instance';

/** How the cells of a list follow each other. */
export type Direction = 'vertical' | 'horizontal' | 'flex_row';

const is_set = (instance: ElementInstance, name: string): boolean =>
  !!instance.get_static_property(name);

export const has_fixed_rows = (instance: ElementInstance): boolean =>
  is_set(instance, 'fixed_rows');
export const has_fixed_columns = (instance: ElementInstance): boolean =>
  is_set(instance, 'fixed_columns');

/** A fixed number of columns leaves room below, and one of rows beside them. */
export function direction_of(instance: ElementInstance): Direction {
  if (has_fixed_columns(instance)) return 'vertical';
  return has_fixed_rows(instance) ? 'horizontal' : instance.get_static_property('scroll_direction');
}

/** Each cell moves up to the one above it, whatever stands beside that. */
export const is_masonry = (instance: ElementInstance): boolean =>
  !has_fixed_rows(instance) &&
  direction_of(instance) === 'vertical' &&
  !is_set(instance, 'auto_fit_row') &&
  is_set(instance, 'masonry');

/** The tracks that the browser made of the grid; none while it has no room. */
export function count_tracks(node: Element | undefined, kind: 'rows' | 'columns'): number {
  const tracks = node ? getComputedStyle(node).getPropertyValue(`grid-template-${kind}`) : '';
  return tracks && tracks !== 'none' ? tracks.split(' ').length : 0;
}
