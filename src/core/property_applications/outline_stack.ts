import type { Canvas } from '@/core/core_elements/core_elements_utilities/web_layer';
import { UnexpectedError } from '@/u/shared/errors';

/*
 * A node of a web page has room for one shadow, and several may want it: the element's own, and those
 * that mark it. The one of the highest priority shows.
 */

/** Lengths in pixels. */
export interface OutlineShadow {
  horizontal: number;
  vertical: number;
  blur: number;
  spread: number;
  color?: string;
  inset?: 'inset' | '';
}

interface Outline {
  key: string;
  priority: number;
  box_shadow_properties: OutlineShadow;
}

const STACK = '__outline_stack';

const stack_of = (node: Canvas) => (node.data(STACK) as Outline[] | undefined) ?? [];

/** Another one under the same key goes. The shadow is given as a whole, or by its parts. */
export function add_outline(
  node: Canvas | null | undefined,
  key: string,
  priority: number,
  horizontal: number | OutlineShadow,
  vertical = 0,
  blur = 0,
  spread = 0,
  color?: string,
): void {
  if (!node) {
    console.log('called add_outline without a div');
    return;
  }
  const box_shadow_properties =
    typeof horizontal === 'object' ? horizontal : { horizontal, vertical, blur, spread, color };
  const others = stack_of(node).filter((outline) => outline.key !== key);
  show(node, [...others, { key, priority, box_shadow_properties }]);
}

export function remove_outline(node: Canvas | null | undefined, key: string): void {
  if (!node) return;
  show(
    node,
    stack_of(node).filter((outline) => outline.key !== key),
  );
}

/** The element's own. */
export function get_default_shadow(node: Canvas | null | undefined): OutlineShadow | undefined {
  if (!node) throw new UnexpectedError('called get_default_shadow without a div');
  return stack_of(node).find(({ key }) => key === 'default')?.box_shadow_properties;
}

function show(node: Canvas, stack: Outline[]): void {
  node.data(STACK, stack);
  let top: Outline | undefined;
  // Of equals the first.
  for (const outline of stack) if (!top || outline.priority > top.priority) top = outline;
  const text = top ? shadow_text(top.box_shadow_properties) : 'none';
  node.css({ '-webkit-box-shadow': text, '-moz-box-shadow': text, 'box-shadow': text });
  node.attr('data-outline', top ? 'true' : null);
}

const shadow_text = (shadow: OutlineShadow): string => {
  const { horizontal, vertical, blur, spread, color = '', inset = '' } = shadow;
  return `${horizontal}px ${vertical}px ${blur}px ${spread}px ${color} ${inset}`;
};
