import { on_click_elsewhere } from '@/web/elements/group_focus';
import type { LegacyElementModification } from './element_modifications';
import { group } from './group';
import { group_collapse_definition } from './shared/group_collapse';

/** What came before such panels: it opens where it was drawn, and closes with a click elsewhere. */
export const group_with_focus: LegacyElementModification = {
  ...group_collapse_definition,
  register: group.register,
  initialize(instance) {
    instance.do_hide();
    if (instance.run_mode()) {
      instance.on_destroy(on_click_elsewhere(instance, () => instance.do_hide()));
    }
  },
};
