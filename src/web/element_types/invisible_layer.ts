import $ from 'jquery';
import type { WebElementInstance } from '../instance/WebElementInstance';

const LAYER = 'kestro-invisible-layer';

/** In the editor a click on an element means the element, and not what it shows. */
export function do_add_an_invisible_div_on_the_top(instance: WebElementInstance): void {
  const canvas = instance.drawn_node;
  // Who writes the element's content anew takes the layer away.
  if (!canvas || canvas.children(`.${LAYER}`).length) return;
  instance.state('invisible_div_drawn', true);
  if (canvas.css('position') === 'static') canvas.css('position', 'relative');
  $(`<div class="${LAYER}">`)
    .css({ position: 'absolute', inset: 0, 'z-index': 1 })
    .appendTo(canvas);
}
