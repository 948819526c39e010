import { transition_text } from '@/core/core_elements/components/transitions';
import type { WebElementInstance } from './WebElementInstance';

/** By the markup of a node: the node, and its transitions so far. */
export type TransitionCollector = Record<string, { target?: JQuery; css_prop?: string }>;

/** The element's own transitions, as CSS writes them. */
export const get_transition_styling = ({ element }: WebElementInstance): string =>
  transition_text(element, element.E.transition_properties ?? {});

/** Several sources may want transitions of one node, which has room for one text. */
export function add_transition(
  collector: TransitionCollector,
  target: JQuery | undefined,
  styling: string,
): void {
  const markup = target?.[0]?.outerHTML;
  if (!styling || !markup) return;
  collector[markup] ??= {};
  const entry = collector[markup];
  entry.target ??= target;
  const before = entry.css_prop;
  const joint = !before || before.endsWith(', ') ? '' : ', ';
  entry.css_prop = `${before ?? ''}${joint}${styling}`;
}

export const get_transition_css = (
  instance: WebElementInstance,
  collector: TransitionCollector,
): void => add_transition(collector, instance.drawn_node, instance.get_transition_styling());
