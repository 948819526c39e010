/*
 * Draws a full list with lines between its cells, leaving them out beside section headers, by
 * giving the shared list frame a separator of its own.
 */
import type { NativeComponent } from '../nativeComponentRegistry';
import type { Neighbours } from './List';
import { getRepeatingType } from './list_cells';
import { FullList, full_list_looks, separator } from './list_frames';

/** A line follows each cell, except where a section ends or begins. */
export function shouldRenderSeparator({ leadingItem, trailingItem }: Neighbours): boolean {
  // Without a type for the leading cell there is no line; a missing trailing type doesn't prevent
  // one.
  const types = [leadingItem, trailingItem].map(getRepeatingType);
  return types[0] !== undefined && !types.includes('SectionHeader');
}

export const Separator = separator(shouldRenderSeparator);

export const SectionListElement: NativeComponent = ({ instance }) => (
  <FullList instance={instance} Separator={Separator} />
);
SectionListElement.looks = full_list_looks;
