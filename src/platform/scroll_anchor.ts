import type { FlashListProps, FlashListRef } from '@shopify/flash-list';
import { Fragment, useState } from 'react';

export type Scrolled = Pick<FlashListRef<unknown>, 'getScrollableNode'>;

interface Anchor {
  /** For the list. */
  props: Pick<
    FlashListProps<unknown>,
    'ListHeaderComponent' | 'ListHeaderComponentStyle' | 'overrideProps'
  >;
  /** Scrolls the list, in points, in the same frame in which its rows move. */
  scroll_by(list: Scrolled, distance: number): void;
}

/** Below all rows: the platform looks for the first view that begins below the top of the screen. */
const FAR = 1_000_000;
const follows_anchor = { minIndexForVisible: 0 };

/**
 * Whatever is asked of a phone's scroll view arrives a frame late. But it keeps its first child in
 * sight where it was, and that is a view without a size, which moves as the rows do.
 */
export function useScrollAnchor(is_horizontal: boolean): Anchor {
  const [place, set_place] = useState(FAR);
  return {
    props: {
      ListHeaderComponent: Fragment,
      ListHeaderComponentStyle: {
        position: 'absolute',
        height: 0,
        top: is_horizontal ? 0 : place,
        left: is_horizontal ? place : 0,
      },
      overrideProps: { maintainVisibleContentPosition: follows_anchor },
    },
    scroll_by: (_list, distance) => set_place((place) => place + distance),
  };
}
