import { createContext, type ReactNode, useContext } from 'react';
import type { ScrollView } from 'react-native';
import { type AnimatedRef, type SharedValue, useScrollOffset } from 'react-native-reanimated';

export type ScrollViewRef = AnimatedRef<ScrollView>;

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
export const useScrollPosition = (): SharedValue<number> =>
  useScrollOffset(useContext(ScrollViewContext));
