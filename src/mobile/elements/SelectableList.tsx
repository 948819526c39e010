/*
 * Adds selection by tap to the short list. The element reads its rules from properties and hands a
 * tap handler to the cells through GestureContext; the handler sends the new selection as a
 * `user_submit` message and doesn't write the state itself. `select` works that selection out
 * without side effects and returns a new array each time.
 */
import { useMemo } from 'react';
import type { ElementInstance } from '@/core/element_instance';
import { useProperties } from '../hooks/watchers';
import type { NativeComponent } from '../nativeComponentRegistry';
import { GestureContext } from './GestureContext';
import { ShortListElement } from './ShortList';

interface Rules {
  select_type?: string;
  /**
   * Counts only when `select_type` isn't 'single'.
   */
  multi_select_type?: string;
  exact_selection?: number;
  range_selection_max?: number;
  /**
   * Counts only for a single selection, where a tap on the selected cell then keeps it.
   */
  mandatory?: boolean;
}

/** What is selected after a tap on the cell at that position, in the order of selection. */
export function select(selected: readonly number[], position: number, rules: Rules): number[] {
  const is_selected = selected.includes(position);
  if (rules.select_type === 'single') {
    return is_selected && rules.mandatory !== true ? [] : [position];
  }
  if (is_selected) return selected.filter((other) => other !== position);
  // A type that is missing or unknown has no entry and allows 0 cells: nothing can be added,
  // though a selected cell can still be taken off above.
  const most = new Map([
    ['unlimited', Number.POSITIVE_INFINITY],
    ['exact', rules.exact_selection ?? 0],
    ['range', rules.range_selection_max ?? 0],
  ]).get(rules.multi_select_type ?? '');
  return selected.length < (most ?? 0) ? [...selected, position] : [...selected];
}

const names = [
  'select_type',
  'multi_select_type',
  'exact_selection',
  'range_selection_max',
  'mandatory',
  'disabled',
];

/** A short list whose cells are selected by a tap. */
export const SelectableListElement: NativeComponent = ({ instance }) => {
  const values = useProperties(instance, names);
  const gestures = useMemo(() => {
    // Values are matched to names by position, so both must keep the same order. A null becomes
    // undefined, as the optional fields of Rules have it.
    const rules = Object.fromEntries(names.map((name, at) => [name, values[at] ?? undefined]));
    const gestureCallback = (cell: ElementInstance) => {
      if (rules.disabled === true) return;
      // Read at the tap and not at the draw, so the handler needn't be made again whenever the
      // selection changes.
      const selected = instance.state('value') ?? [];
      instance.message('user_submit', select(selected, cell.state('cell_index'), rules));
    };
    return { gestureCallback, gestureType: 'tap' as const };
  }, [instance, values]);
  return (
    <GestureContext value={gestures}>
      <ShortListElement instance={instance} />
    </GestureContext>
  );
};
SelectableListElement.looks = ShortListElement.looks;
