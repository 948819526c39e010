import type { GenericElement } from '@/lang/elements/GenericElement';

/** Whether a press on the element runs workflows. */
export const is_pressed = (element: GenericElement): boolean =>
  element.get_related_workflows('ButtonClicked').length > 0;

/** Types that only show something. */
const shown = new Set(['Group', 'Icon', 'Image', 'Shape', 'TableCell', 'Text']);

/** Whether there is nothing in the element that somebody could press or fill in by itself. */
export const only_shows = (element: GenericElement): boolean =>
  element
    .elements()
    .to_array()
    .every(
      (child: GenericElement) => shown.has(child.type()) && !is_pressed(child) && only_shows(child),
    );
