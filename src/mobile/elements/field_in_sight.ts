import { useCallback } from 'react';
import { focused_field } from '@/platform/keyboard';
import { type ScrollViewRef, useScrollPosition } from '../scrollPosition';

/** Between the field and the keyboard, in points. */
const ROOM = 16;

/**
 * To be called when a scroll view has another height. The field that somebody types into stays in
 * sight when the keyboard takes its place.
 */
export function useFieldInSight(scrollView: ScrollViewRef): () => void {
  const scrolled = useScrollPosition();
  return useCallback(() => {
    const [field, view] = [focused_field(), scrollView.current];
    if (!field || !view) return;
    view.measure((_x, _y, _width, height, _left, top) => {
      field.measure((_x, _y, _width, field_height, _left, field_top) => {
        const below = field_top + field_height + ROOM - (top + height);
        // Of a field higher than the room for it, the beginning.
        const way = Math.min(below, field_top - top);
        if (way > 0) view.scrollTo({ y: scrolled.get() + way, animated: false });
      });
    });
  }, [scrollView, scrolled]);
}
