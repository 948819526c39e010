import { createContext, type ReactNode, type RefObject, useContext, useEffect } from 'react';
import type { HostInstance, ScrollViewInstance } from 'react-native';
import { type SharedValue, useAnimatedRef, useScrollOffset } from 'react-native-reanimated';

export type ScrollViewRef = RefObject<ScrollViewInstance | null>;

const ScrollViewContext = createContext<ScrollViewRef | null>(null);

interface Props {
  /** Nothing in a view that doesn't scroll. */
  scrollView: ScrollViewRef | null;
  children: ReactNode;
}

export const ScrollPositionProvider = ({ scrollView, children }: Props) => (
  <ScrollViewContext value={scrollView}>{children}</ScrollViewContext>
);

/** How far the view around a component is scrolled, in points, for the UI thread. */
export const useScrollPosition = () => useScrolled(useContext(ScrollViewContext));

export interface Scroller {
  view: ScrollViewRef;
  /** What moves in it. */
  content: RefObject<HostInstance | null>;
}

/** Whatever scrolls the element, be it a view or a sheet; nothing for what floats. */
export const ScrollerContext = createContext<Scroller | null>(null);

export function useScrolled(scrollView: ScrollViewRef | null): SharedValue<number> {
  // The view itself has none for the UI thread: few components ask.
  const followed = useAnimatedRef<ScrollViewInstance>();
  useEffect(() => {
    if (scrollView?.current) followed(scrollView.current);
  }, [scrollView, followed]);
  return useScrollOffset(scrollView && followed);
}
