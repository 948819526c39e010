/*
 * Gives the element an empty div and, once drawn, passes it to the shared fixed-proportions setup.
 */
import { structure_fixed_aspect_ratio } from '@/core/core_elements/shared/image_css';
import type { WebHalf } from '@/lang/contracts/element_definition';

export const shape_hooks: WebHalf = {
  get_html: () => '<div></div>',
  initialize(instance) {
    if (instance.drawn_node) structure_fixed_aspect_ratio(instance, instance.drawn_node);
  },
};
