/*
 * Supplies the four margin fields, built anew on each call, and the test for responsive elements.
 */
import type { FieldRecord } from '@/lang/contracts/fields';
import type { GenericElement } from '@/lang/elements/GenericElement';

export const get_margin_properties = (): Record<string, FieldRecord> => ({
  margin_left: { default: 0 },
  margin_right: { default: 0 },
  margin_top: { default: 0 },
  margin_bottom: { default: 0 },
});

export function is_responsive_v1_or_higher(element: GenericElement): boolean {
  // Without a root the version counts as 0, so the answer is false.
  return (element.root()?.get_responsive_version() ?? 0) > 0;
}
