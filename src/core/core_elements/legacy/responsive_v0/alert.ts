import { keep_proportions } from '@/web/pictures';
import type { LegacyElementModification } from './element_modifications';

/** An alert of an older page has its place there, or is a bar across the window. */
export const alert: LegacyElementModification = {
  position_canvas(canvas, instance) {
    const { element } = instance;
    if (!instance.run_mode() || !element.get_static_property('at_to_top')) {
      instance.legacy_container.add(instance);
      return;
    }
    canvas.css({
      position: 'fixed',
      top: 0,
      left: 0,
      width: '100%',
      'min-height': element.get_height(),
      'z-index': 20000,
    });
    canvas.appendTo(document.body);
    instance.on_destroy(() => void canvas.remove());
  },

  additional_data: {
    notify_width: (instance, width) => void keep_proportions(instance, width),
  },
};
