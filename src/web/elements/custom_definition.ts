import type { WebHalf } from '@/lang/contracts/element_definition';
import { container_hooks } from './group';

/** The root of a reusable element where the editor has hooks draw it. */
export const custom_definition_hooks: WebHalf = {
  ...container_hooks,

  position_canvas(canvas, instance) {
    if (instance.responsive_mode()) {
      instance.legacy_container.add(instance);
      return;
    }
    canvas.appendTo('.canvas');
    if (!instance.element.is_responsive_v1())
      canvas.css({ margin: '0 auto', position: 'relative' });
  },
};
