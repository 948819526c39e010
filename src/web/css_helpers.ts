import { CLICKABLE_ELEMENT } from '@/constants/runmode';
import { ElementInstance } from '@/core/element_instance';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { evaluate_property } from '@/lang/evaluation/element_eval';

/** What components and plugins share to style nodes. */

/** Sets each value as it is given. */
export function apply_css_style(
  nodes: ArrayLike<HTMLElement> | null | undefined,
  styles: Readonly<Record<string, string | number | null | undefined>>,
): void {
  for (const { style } of Array.from(nodes ?? [])) {
    for (const [name, value] of Object.entries(styles)) style.setProperty(name, `${value ?? ''}`);
  }
}

type Subject = ElementInstance | GenericElement;

/** Pixels that the borders of the left and right sides take together. */
export const calculate_border_width = (subject: Subject): number =>
  sum_of_borders(subject, ['_left', '_right']);
/** The same of the top and the bottom. */
export const calculate_border_height = (subject: Subject): number =>
  sum_of_borders(subject, ['_top', '_bottom']);

function sum_of_borders(subject: Subject, sides: readonly string[]): number {
  const read = reader_of(subject);
  const width = (suffix: string): number => {
    const style = read(`border_style${suffix}`);
    return style && style !== 'none' ? (read(`border_width${suffix}`) ?? 0) : 0;
  };
  if (!subject.get_static_property('four_border_style')) return 2 * width('');
  return sides.reduce((sum, side) => sum + width(side), 0);
}

function reader_of(subject: Subject) {
  const is_shown = subject instanceof ElementInstance;
  const style = (is_shown ? subject.element : subject).get_style_if_exists();
  return (name: string) =>
    style?.get_static_property(name) ??
    (is_shown ? evaluate_property(subject, name) : subject.get_static_property(name));
}

/** Takes from buttons what browsers add to them. */
export function patch_user_agent_styles(nodes: JQuery): void {
  nodes.css({ padding: '0px', 'text-align': 'center', background: 'none', border: 'none' });
  if (!nodes.hasClass(CLICKABLE_ELEMENT)) nodes.css('cursor', 'inherit');
}
