import { present_target } from '@/core/core_elements/shared/inputs/auto_binding';
import type { Target } from '@/core/core_elements/shared/inputs/record';
import { key_of } from '@/core/core_elements/shared/lists';
import type { ElementInstance } from '@/core/element_instance';
import { NotReadyError } from '@/u/shared/errors';

/** For what an element stood when somebody saw it. */
export interface Seen {
  /** Of the cells around it, from the innermost: each an item of its list. */
  rows: unknown[];
  /** Nothing unless it is bound. */
  target?: Target;
}

/** Whoever follows what this reads hears when the element stands for something else. */
export const see = (instance: ElementInstance): Seen => ({
  rows: rows_around(instance),
  target: present_target(instance),
});

function rows_around(instance: ElementInstance): unknown[] {
  const rows: unknown[] = [];
  for (let one = instance.parent(); one; one = one.parent()) {
    if (one.element.type() === 'GroupItem') rows.push(row_in(one));
  }
  return rows;
}

function row_in(cell: ElementInstance): unknown {
  try {
    return key_of(cell.state('group_data'));
  } catch (thrown) {
    if (thrown instanceof NotReadyError) return undefined;
    throw thrown;
  }
}

/** A cell whose item is gone shows another one. */
export const is_still_there = (instance: ElementInstance, { rows }: Seen): boolean =>
  rows_around(instance).every((row, at) => row === rows[at]);

const TOUCHES = ['pointerdown', 'keydown', 'click', 'input', 'change', 'drop', 'paste'];
/** Milliseconds for an upload, or until somebody has confirmed what he wants. */
const LONGEST_WAIT = 60_000;

/**
 * For code that goes on as long as the element stands on its web page, whatever that shows: tells for
 * what the element stood when somebody touched it, and after a while for what it stands now.
 */
export function follow_touches(instance: ElementInstance, node: HTMLElement): () => Seen {
  let touched: { seen: Seen; time: number } | undefined;
  const touch = () => {
    touched = { seen: see(instance), time: Date.now() };
  };
  for (const name of TOUCHES) node.addEventListener(name, touch, true);
  return () => (touched && Date.now() - touched.time < LONGEST_WAIT ? touched.seen : see(instance));
}
