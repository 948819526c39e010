/*
 * Picks the sides for a floating group from its horizontal and its vertical reference, in that
 * order. A reference that its map doesn't know adds no side.
 */
import type { ElementInstance } from '@/core/element_instance';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { is_fitting_height } from '@/lang/evaluation/element_props';

type Side = 'left' | 'right' | 'top' | 'bottom';

const horizontal = new Map<string, Side[]>([
  ['left', ['left']],
  ['right', ['right']],
  ['center', ['left', 'right']],
]);
/**
 * Without a vertical reference a group counts as one at the top.
 */
const vertical = new Map<string, Side[]>([
  ['top', ['top']],
  ['bottom', ['bottom']],
  ['both', ['top', 'bottom']],
  ['none', ['top']],
]);

/** The sides on which a floating group heeds what the device keeps free. */
export function getSafeAreaSides(instance: ElementInstance): Side[] {
  const reference = evaluate_property(instance, 'floating_reference');
  // Under 'both', a fitting height drops the two vertical sides. With any other height both stay.
  const floats_between = reference === 'both' && is_fitting_height(instance);
  return [
    ...(horizontal.get(evaluate_property(instance, 'floating_reference_horizontal_resp')) ?? []),
    ...((!floats_between && vertical.get(reference)) || []),
  ];
}
