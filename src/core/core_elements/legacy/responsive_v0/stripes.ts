/*
 * Draws the stripes behind a page and moves them when elements above or in them grow. A reactive
 * run rebuilds all the stripes from their descriptions and notes where each was drawn. Messages
 * about movement wait until stripes are drawn, then shift them from those noted places and report
 * the total growth to the caller.
 */
import $ from 'jquery';
import { Background, BoxShadow } from '@/core/property_applications/surfaces';
import type { AuthorValue } from '@/lang/contracts/values';
import { with_eval_node } from '@/lang/evaluation/eval_node_state';
import { evaluate } from '@/lang/evaluation/expression_eval';
import { get_stripes } from '@/lang/mobile_views/view_type';
import { MakeKey, WaitFor } from '@/u/shared/async/k_async';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { apply_directly } from '../../core_elements_utilities/web_layer';

const FRONT = 5000;

/** One that stands below the others. It grows with the elements before it. */
interface Stripe {
  node: JQuery;
  /**
   * Top and height are as drawn. Growth is kept apart, so repeated messages don't add up.
   */
  top: number;
  height: number;
  growth: number;
}

/** The bands of colour behind a page whose elements keep their places. */
export function draw_stripes(
  instance: WebElementInstance,
  backdrop: JQuery,
  grow: (movement: number) => void,
): void {
  const are_drawn = MakeKey(null, 'stripe_drawn');
  /** By their numbers. Those that stay at the bottom of the window have no place among them. */
  let stripes: (Stripe | undefined)[] = [];

  instance.autorun(() => {
    const described = get_stripes(instance.element).map((stripe) =>
      with_eval_node(stripe, () => evaluate(stripe.json._raw(), instance.prop_eval_context())[0]),
    );
    backdrop.children('.backdrop-stripe').remove();
    stripes = [];
    let [top, bottom] = [0, 0];
    described.forEach((values, at) => {
      const node = make_stripe(values).appendTo(backdrop);
      const height = Number.parseFloat(values.stripe_height) || 0;
      const floats = !!values.floating && !instance.edit_mode();
      // Earlier stripes lie above later ones, and floating ones at the very front. While editing,
      // the floating ones don't stick to the window.
      node.toggleClass('floating', floats).css({
        position: floats ? 'fixed' : 'absolute',
        'z-index': values.floating ? FRONT : FRONT - at,
        height,
      });
      if (values.floating && values.floating_reference !== 'top') {
        node.css('bottom', bottom);
        // Holds the number free, since messages name stripes by their place in the full list.
        stripes.push(undefined);
        bottom += height;
      } else {
        node.css('top', top);
        stripes.push({ node, top, height, growth: 0 });
        top += height;
      }
    });
    if (described.length) are_drawn.turn();
  });

  instance.on_message('movement_in_stripe', (index: number, movement: number) =>
    WaitFor(are_drawn, () => {
      let moved = 0;
      stripes.forEach((stripe, at) => {
        if (!stripe) return;
        if (at >= index) {
          // The movement counts from the top of the page, so what earlier stripes have grown is
          // taken off. If the first grew by 30 and the second reports 50, the second grows by 20,
          // starts 30 lower, and all after it move by 50.
          if (at === index) stripe.growth = movement - moved;
          stripe.node.css({ top: stripe.top + moved, height: stripe.height + stripe.growth });
        }
        moved += stripe.growth;
      });
      // By now this is the growth of all stripes together.
      grow(moved);
    }),
  );
}

function make_stripe(values: Record<string, AuthorValue>): JQuery {
  const node = $('<div class="backdrop-stripe">').css({
    width: '100%',
    'box-sizing': 'border-box',
  });
  const { border_width, border_style, border_color, border_roundness } = values;
  if (border_width > 0) {
    const border = `${border_width}px ${border_style} ${border_color}`;
    node.css({ 'border-bottom': border, 'border-radius': border_roundness ?? 0 });
  }
  for (const Application of [Background, BoxShadow]) {
    apply_directly(new Application(), { ...values, _first_time: true }, node as never);
  }
  return node;
}
