import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { container_hooks } from './group';

/** The root of a reusable element where the editor has hooks draw it. */
export const custom_definition_hooks: Partial<ElementDefinition> = {
  ...container_hooks,

  position_canvas(canvas: JQuery, instance: WebElementInstance) {
    if (instance.responsive_mode()) {
      instance.legacy_container.add(instance);
      return;
    }
    canvas.appendTo('.canvas');
    if (!instance.element.is_responsive_v1())
      canvas.css({ margin: '0 auto', position: 'relative' });
  },
};
