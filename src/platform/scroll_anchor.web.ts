import type { Scrolled } from './scroll_anchor';

const anchor = (side: 'top' | 'left') => ({
  props: {},
  scroll_by(list: Scrolled, distance: number): void {
    (list.getScrollableNode() as Element).scrollBy({ [side]: distance, behavior: 'instant' });
  },
});

const [down, aside] = [anchor('top'), anchor('left')];

/** A browser scrolls at once, before anybody has seen the rows in their new places. */
export const useScrollAnchor = (is_horizontal: boolean) => (is_horizontal ? aside : down);
