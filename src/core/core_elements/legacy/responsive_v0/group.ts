import { on_property_change } from '@/lang/evaluation/element_eval';
import { resize_container_width } from '../../shared/resize_container_width';
import type { LegacyElementModification } from './element_modifications';
import { group_collapse_definition } from './shared/group_collapse';

const border_widths = [
  'four_border_style',
  ...['', '_left', '_right'].flatMap((side) => [`border_style${side}`, `border_width${side}`]),
];

/** A group of an older page is as high as its content needs, and may fold away. */
export const group: LegacyElementModification = {
  ...group_collapse_definition,

  attempt_size_only_draw(instance) {
    if (!instance.element.collapse_when_hidden()) return true;
    instance.set_height(0);
    instance.drawn_node?.css({ display: 'none', overflow: 'visible' });
    return false;
  },

  register(instance) {
    instance.on_message('child_movement', (movement: number) => {
      const height = instance.element.get_height() + (movement ?? 0);
      // A hidden group takes the height when it is shown again.
      if (instance.is_visible(true) || !instance._has_been_hidden) instance.set_height(height);
      instance.state('actual_height', height);
    });
  },

  // A border that comes later takes its room from the content.
  initialize(instance) {
    on_property_change(instance, border_widths, () => {
      if (instance.child_container?.container_width) resize_container_width(instance);
    });
  },
};
