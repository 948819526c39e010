/*
 * Works out the CSS for the gap and the dividing line between list entries from the instance's
 * properties. The line's look depends on the kind of separator, on the device that the root
 * element is set to, and on whether it is the first.
 */
import type { JSX } from 'solid-js';
import type { ElementInstance } from '@/core/element_instance';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { getDefaultDevice } from '../shared/devices';

/** The room between two entries of a phone's list, as a CSS length. */
export const getItemGap = (instance: ElementInstance): string =>
  evaluate_property(instance, 'use_item_gap')
    ? `${evaluate_property(instance, 'item_row_gap') ?? 0}px`
    : '0px';

/** The line between two entries. The first one lies over the entry that the author edits. */
export function getSeparatorDiv(
  instance: ElementInstance | null | undefined,
  first = false,
): JSX.CSSProperties {
  const root = instance?.element.root();
  // Without an instance or a root there are no properties to read, so a plain thin line stands in.
  if (!instance || !root) return { width: '100%', height: '0.3px' };
  const read = (name: string) => evaluate_property(instance, name) ?? undefined;
  const kind = read('separators') ?? 'full';
  if (kind === 'none') return {};
  const { os } = getDefaultDevice(root.get_static_property('default_view_size'));
  const hairline = os === 'ios' ? '0.3px' : '0.5px';
  const width = read('separator_width') ?? 'hairline';
  const inset = kind === 'inset' ? Number.parseFloat(`${read('separator_inset') ?? '16px'}`) : 0;
  // An absolute box takes its percentage from the whole padding box, so paddings are subtracted by
  // hand: 10 and 10 with an inset of 16 give calc(100% - 36px).
  const beside = (read('padding_left') ?? 0) + (read('padding_right') ?? 0) + inset;
  return {
    height: width === 'hairline' ? hairline : `${width}px`,
    'flex-shrink': 0,
    'flex-grow': 0,
    'background-color': read('separator_color') ?? '#969696',
    ...(first && { position: 'absolute', width: `calc(100% - ${beside}px)` }),
    ...(kind === 'inset' && { 'margin-left': `${inset}px` }),
  };
}
