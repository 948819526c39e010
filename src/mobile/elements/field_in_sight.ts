import { useCallback } from 'react';
import type { HostInstance } from 'react-native';
import { focused_field } from '@/platform/keyboard';
import type { ScrollViewRef } from '../scrollPosition';

/** Between the field and the keyboard, in points. */
const ROOM = 16;

/**
 * To be called when a scroll view has another height. If somebody types into a field of its content,
 * that stays in sight when the keyboard takes its place.
 */
export function useFieldInSight(
  scrollView: ScrollViewRef,
  content: { current: HostInstance | null },
  /** Above the content, in points. */
  padding = 0,
): () => void {
  return useCallback(() => {
    const [field, view] = [focused_field(), scrollView.current];
    if (!field || !view || !content.current?.contains(field)) return;
    const { current: shown } = content;
    view.measure((_x, _y, _width, height, _left, top) => {
      shown.measure((_x, _y, _width, _height, _left, content_top) => {
        field.measure((_x, _y, _width, field_height, _left, field_top) => {
          const below = field_top + field_height + ROOM - (top + height);
          // Of a field higher than the room for it, the beginning.
          const way = Math.min(below, field_top - top);
          const scrolled = top + padding - content_top;
          if (way > 0) view.scrollTo({ y: scrolled + way, animated: false });
        });
      });
    });
  }, [scrollView, content, padding]);
}
