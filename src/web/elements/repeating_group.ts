/*
 * Connects a repeating group to web pages. Registering creates its layout object and ties it to
 * the life of the instance; initializing then draws the cells, in run mode only.
 */
import { draw_cells } from '@/core/core_elements/components/RepeatingGroupCells';
import component from '@/core/core_elements/components/RepeatingGroupComponent';
import type { WebHalf } from '@/lang/contracts/element_definition';
import { type RepeatingGroupInstance, RepeatingGroupLayout } from './repeating_group_layout';

export const repeating_group: WebHalf = {
  solid_component: component,
  // The component knows the lists of newer pages alone.
  use_legacy_in_editor: (element) => !element.is_responsive_v1(),
  get_html: () => '<div></div>',
  // Direct children only, so the items of a list nested in a cell are not taken for its own.
  get_children_canvas: (instance) => instance.drawn_node?.children('.list-item'),
  register(given) {
    const instance: RepeatingGroupInstance = given as RepeatingGroupInstance;
    const layout = new RepeatingGroupLayout({ instance });
    // The cell styles look for the layout on the instance, to follow changes of size through it.
    Object.assign(instance, {
      repeating_group_layout: layout,
      repeating_layout_type: 'RepeatingGroup',
    });
    layout.do_register();
    instance.on_destroy(() => layout.destroy());
  },
  initialize: (instance) => {
    if (instance.run_mode()) draw_cells(instance as RepeatingGroupInstance);
  },
  /** The cells make their own containers, when there are items. */
  create_child_skeletons() {},
  draw_children() {},
  show_borders: (instance) => instance.state('show_borders', true),
  hide_borders: (instance) => instance.state('show_borders', false),
};
