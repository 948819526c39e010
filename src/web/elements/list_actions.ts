import { reset_inputs_and_groups } from '@/core/core_elements/core_elements_utilities/element_utils';
import type { ListLayout } from './list_layout';
import { scroll_to_entry } from './scroll_to_entry';

/** What workflows ask of a repeating group beside its pages. One that turns pages scrolls nowhere. */
export function answer_list_actions(layout: ListLayout, has_pages: () => boolean): void {
  const { instance } = layout;
  instance.on_message('scroll_to', (scroll) => {
    if (!has_pages()) scroll_to_entry(layout, scroll);
  });
  instance.on_message('clear_list', () => {
    instance.state('show_range', 0);
    instance.drawn_node?.scrollTop(0).scrollLeft(0);
    for (const cell of instance.current_children) reset_inputs_and_groups(cell);
  });
}
