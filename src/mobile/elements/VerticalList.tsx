/*
 * Draws a vertical list by giving the shared full-list frame its own rule for separators.
 */
import { GroupItem } from '@/core/core_elements/shared/group_item_node';
import type { NativeComponent } from '../nativeComponentRegistry';
import type { Neighbours } from './List';
import { FullList, full_list_looks, separator } from './list_frames';

/** A line stands between cells alone. */
export const shouldRenderItemSpacing = ({ leadingItem, trailingItem }: Neighbours): boolean =>
  leadingItem.element instanceof GroupItem && trailingItem.element instanceof GroupItem;

/**
 * Made once for the module: a component made during a render would be a new type each time and be
 * mounted anew.
 */
export const Separator = separator(shouldRenderItemSpacing);

export const VerticalListElement: NativeComponent = ({ instance }) => (
  <FullList instance={instance} Separator={Separator} />
);
VerticalListElement.looks = full_list_looks;
