import { structure_fixed_aspect_ratio } from '@/core/core_elements/shared/image_css';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';

export const shape_hooks: Partial<ElementDefinition> = {
  get_html: () => '<div></div>',
  initialize(given) {
    const instance = given as WebElementInstance;
    if (instance.drawn_node) structure_fixed_aspect_ratio(instance, instance.drawn_node);
  },
};
