import type { AppNode } from '@/lang/nodes';
import { on_server } from '@/u/shared/run_environment';

/**
 * The node under evaluation. Few ask for it, so it may be given as a function, which makes the node
 * at the first question.
 */
type Current = AppNode | (() => AppNode) | null;

let current: Current = null;

export function get_current_eval_node(): AppNode | null {
  if (typeof current === 'function') current = current();
  return current;
}

/** Runs `fn` as the evaluation of the node. The server runs many at once and keeps none. */
export function with_eval_node<T>(node: Current, fn: () => T): T {
  if (on_server()) return fn();
  const outer = current;
  current = node;
  try {
    return fn();
  } finally {
    current = outer;
  }
}

/** For work that runs later: takes the present node along. */
export function create_with_original_eval_node(): <T>(fn: () => T) => T {
  const node = get_current_eval_node();
  return (fn) => with_eval_node(node, fn);
}
