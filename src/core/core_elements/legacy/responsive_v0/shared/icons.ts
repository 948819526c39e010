import { evaluate_property } from '@/lang/evaluation/element_eval';
import { calculate_border_height, calculate_border_width } from '@/web/css_helpers';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';

/** Between the glyph and a border around it, in pixels. */
const BORDER_GAP = 5;

/** Keeps the glyph of an icon font as large as the element's box allows. */
export function calculate_font_size_for_fontawesome(instance: WebElementInstance): void {
  instance.autorun(() => {
    const height: number = evaluate_property(instance, 'height');
    const width: number = instance.state('notify_width') ?? evaluate_property(instance, 'width');
    const border = Math.max(calculate_border_width(instance), calculate_border_height(instance));
    const size = Math.min(width, height) - (border && border + BORDER_GAP);
    instance.drawn_node?.css('font-size', `${size}px`);
  });
}
