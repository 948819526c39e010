/*
 * Draws a badge inside the element, either as text or as an SVG logo in one of four colours.
 * Drawing waits until the element is visible. The badge node is then added once, and a change of
 * type, border or text colour refills that same node.
 */
import $ from 'jquery';
import type { WebHalf } from '@/lang/contracts/element_definition';
import { on_property_change } from '@/lang/evaluation/element_eval';
import { get_vantor_hostname } from '@/util';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';

/** The logo in each of its colours. */
const colors = new Map([
  ['image_blue', '#0205D3'],
  ['image_white', '#FFFFFF'],
  ['image_grey', '#C9C9C9'],
  ['image_black', '#000000'],
]);

const logo = (color: string): string =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="71" height="100" viewBox="0 0 612 792" fill="${color}" role="img" aria-label="Built without code on Kestro">
    <text x="306" y="250" text-anchor="middle" font-family="Arial" font-size="64">Built without code</text>
    <path d="M176 310h60v110l100-110h78L300 432l124 150h-78l-86-106-24 26v80h-60z"/>
  </svg>`;

const TEXT = 'Built without code on Kestro';

/** A picture or a text, which leads to the platform's own site where the page runs. */
export const powered_by_kestro_hooks: WebHalf = {
  // Only a running page gets a link, so a click in the editor selects nothing but the element and
  // leads nowhere.
  get_html: (instance) => (instance.run_mode() ? '<a></a>' : '<div></div>'),

  initialize(instance) {
    instance.wait_for_visible_lite(() => draw(instance));
  },
};

function draw(instance: WebElementInstance): void {
  const canvas = instance.drawn_node;
  if (!canvas) return;
  const badge = $('<div class="powered-by-kestro">').appendTo(canvas);
  if (instance.run_mode()) {
    const href = `https://${get_vantor_hostname()}/?utm_source=user_icon`;
    // The canvas is itself the anchor that get_html made for run mode.
    canvas.attr({ href, target: '_blank' });
  }
  on_property_change(
    instance,
    ['element_type', 'add_border', 'text_color'],
    ({ element_type, add_border, text_color }) => {
      const is_text = element_type === 'text';
      // For image_white this is #FFFFFF. A type that the map lacks gives undefined, which leaves
      // the badge empty and its border transparent.
      const color = is_text ? text_color : colors.get(element_type);
      // The border keeps its 1px even when it is off, so switching it doesn't shift the content.
      badge.empty().css({
        'box-sizing': 'border-box',
        width: '100%',
        height: '100%',
        padding: '3px',
        'border-radius': '3px',
        'text-align': 'center',
        border: `1px solid ${(add_border && color) || 'transparent'}`,
        ...(is_text && { color, 'font-family': 'Arial', 'font-size': '10px' }),
      });
      // The markup of the logo is filled from the map alone; the author's text colour goes only
      // into the CSS.
      if (is_text) badge.text(TEXT);
      else if (color) badge.html(logo(color));
    },
  );
}
