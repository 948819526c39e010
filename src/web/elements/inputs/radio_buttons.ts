/*
 * Draws radio buttons in a CSS grid once the element is visible, and leaves the options themselves
 * to `run_options`.
 */
import type { WebHalf } from '@/lang/contracts/element_definition';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { run_options } from './radio_options';

export const radio_buttons: WebHalf = {
  get_html: () => '<div></div>',
  initialize(instance) {
    instance.wait_for_visible_lite(() => {
      const canvas = instance.drawn_node as JQuery;
      canvas.addClass('radio');
      instance.autorun(() => canvas.css('grid-template-columns', columns_of(instance)));
      run_options(instance, canvas);
    });
  },
};

const SMALLEST = 20;

function columns_of(instance: WebElementInstance): string {
  const read = (name: string) => evaluate_property(instance, name);
  if (!read('use_dynamic_columns')) return `repeat(${read('columns')}, 1fr)`;
  // A column is 20 pixels narrower than the property says, but at least 20 wide: 200 gives 180,
  // and 30 gives 20, not 10.
  const least = Math.max(SMALLEST, read('min_column_width_px') - SMALLEST);
  return `repeat(auto-fill, minmax(${least}px, 1fr))`;
}
