import { element_reset } from '@/core/layout_css';
import type { Autorun } from '@/u/shared/async/autorun';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { layoutStyling } from './layout_styling';

/** Whether it gives up its room while it is hidden, and is hidden now. */
export const collapses = (instance: WebElementInstance): boolean =>
  instance.element.collapse_when_hidden() && instance.should_collapse();

const placing = (instance: WebElementInstance): JQuery.PlainObject => ({
  ...element_reset,
  ...layoutStyling(instance),
});

/** Keeps the node of an element in its place on a newer page. */
export function follow_place(instance: WebElementInstance): Autorun[] {
  const node = instance.canvas as JQuery;
  const { element } = instance;
  const display = instance.autorun(() => node.css('display', collapses(instance) ? 'none' : ''));
  // Before others measure what stands around it.
  display.set_run_immediately(true);
  return [
    instance.autorun(() => node.css(placing(instance))),
    instance.autorun(() => node.css('z-index', element.get_zindex() ?? '')),
    display,
  ];
}
