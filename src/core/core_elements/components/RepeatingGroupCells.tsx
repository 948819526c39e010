/** @jsxImportSource solid-js */
import './RepeatingGroupComponent.css';
import { render } from 'solid-js/web';
import type { RepeatingGroupInstance } from '@/web/elements/repeating_group_layout';
import { cell_style, grid_style } from '@/web/elements/repeating_group_styles';
import { _get_separator_width } from '../shared/repeating_groups';
import { createWatcher } from './autorun_hooks';
import { RunRepeatingGroup } from './RunRepeatingGroup';

/** For pages that components don't draw: makes a grid of the group's own node, with its cells. */
export function draw_cells(instance: RepeatingGroupInstance): void {
  const node = instance.drawn_node;
  const layout = instance.repeating_group_layout;
  // Without a node or a layout nothing is begun, so there is nothing to end either.
  if (!node?.[0] || !layout) return;
  node.addClass(layout.classes()).css('overflow', 'auto');
  // The node isn't drawn by Solid, so its grid styles are followed by an autorun of the instance,
  // while the sizes of the cells go through a watcher into the component.
  instance.autorun(() => node.css(grid_style(instance) as JQuery.PlainObject));
  const Cells = () => {
    const sizing = createWatcher(() => cell_style(instance), { fallback: {} });
    return (
      <RunRepeatingGroup
        instance={instance}
        separatorWidth={_get_separator_width(instance.element)}
        separatorColor={instance.get_static_property('separator_color')}
        separatorStyle={instance.get_static_property('separator_style')}
        cellSizing={sizing()}
        turnedVisible
      />
    );
  };
  // The cells are a Solid tree of their own with no owner above it. Without this call on destroy
  // they and their watcher would outlive the instance.
  const end = render(Cells, node[0]);
  instance.on_destroy(end);
}
