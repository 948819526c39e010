/*
 * Logs warnings about values that evaluation had to alter or leave out: one for a cast that
 * changed a value, one for text parts that can't be displayed. Both take the node at fault from
 * the current evaluation state, so they have to be called while that node is being evaluated.
 */
import is_equal from 'fast-deep-equal';
import type { AuthorValue, StoredJSON } from '@/lang/contracts/values';
import * as logger from '@/logger';
import { is_debug_mode } from '@/u/shared/run_environment';
import { get_current_eval_node } from './eval_node_state';

interface Evaluated {
  ktype_id: string | null | undefined;
  state_key: string | null | undefined;
  _raw: StoredJSON;
}

/** A data source should give values of the type that it names. */
export function report_change(
  before: AuthorValue,
  after: AuthorValue,
  { ktype_id, ...evaluated }: Evaluated,
): void {
  // Compares by content, so a cast that gives an equal copy stays silent.
  if (is_equal(before, after)) return;
  logger.warn('cast resulted in change', {
    cast: {
      before,
      before_constructor: class_of(before),
      before_to_string: String(before),
      after,
      after_constructor: class_of(after),
      after_to_string: String(after),
      ktype_id,
    },
    ...evaluated,
    current_eval_node: get_current_eval_node()?.serialize(),
  });
}

/**
 * Null and undefined have no constructor, and give 'object' and 'undefined'.
 */
const class_of = (value: AuthorValue): string => value?.constructor?.name ?? typeof value;

/** Tells the author who tries the app out which text lacks a part. */
export function report_undisplayable(): void {
  if (!is_debug_mode()) return;
  const node: AuthorValue = get_current_eval_node();
  // Any missing link leads to the general wording 'a property'.
  const caption = node?.owner?.field?.(node.node_name())?.caption;
  const property = caption ? `property ${caption}` : 'a property';
  logger.owner_warn('trying to display a text value that cannot be displayed as text', {
    display: `"${node?.context_element?.().display()}" - parts of ${property} cannot be displayed as text, and will be omitted.`,
  });
}
