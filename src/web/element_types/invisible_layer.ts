import $ from 'jquery';
import type { WebElementInstance } from '../instance/WebElementInstance';

/** In the editor a click on an element means the element, and not what it shows. */
export function do_add_an_invisible_div_on_the_top(instance: WebElementInstance): void {
  const canvas = instance.drawn_node;
  if (!canvas || instance.state('invisible_div_drawn')) return;
  instance.state('invisible_div_drawn', true);
  if (canvas.css('position') === 'static') canvas.css('position', 'relative');
  $('<div>').css({ position: 'absolute', inset: 0, 'z-index': 1 }).appendTo(canvas);
}
