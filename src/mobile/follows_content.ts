import type { ElementInstance } from '@/core/element_instance';
import { is_fitting_width } from '@/lang/evaluation/element_props';
import { notes_of } from './element_notes';

/** What the width of a container is: that of what it holds, its own, or what there is around it. */
export type Width = 'of content' | 'own' | 'around';

/** Whether the width of a container is that of what it holds, itself or through a container around it. */
export function follows_content(container: ElementInstance | null | undefined): boolean {
  for (let at = container; at; at = at.parent()) {
    const notes = notes_of(at.element);
    notes.width ??= width_of(at);
    if (notes.width !== 'around') return notes.width === 'of content';
  }
  return false;
}

function width_of(container: ElementInstance): Width {
  if (is_fitting_width(container)) return 'of content';
  const layout = container.parent()?.element.container_layout();
  const is_in_line = layout === 'row' || layout === 'column';
  return is_in_line && !container.element.is_fixed_dimension('width') ? 'around' : 'own';
}
