/*
 * Places elements absolutely at their drawn positions and passes on what a change of height does
 * to the rest. A new height is stored as a difference from the drawn one, and the pushing helpers
 * read it through callbacks made here. From there the owner hears how far the content as a whole,
 * or one stripe of the page, has shifted.
 */
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { copy_fixed_index, type FixedElement, type FixedIndex } from './indexes';
import { place } from './placing';
import { lowest_shift, push_below } from './pushing';

interface Owner {
  /** Is told how much further down its content ends than it was drawn. */
  grows(movement: number | undefined): void;
  /** The same for a stripe of the page, by its number. */
  stretches(stripe: number, movement: number): void;
}

/** Elements that keep their places and sizes, and move down when those above them grow. */
export class FixedLayout {
  readonly index: FixedIndex;
  private readonly owner: Owner;

  constructor(stored: object | null | undefined, owner: Owner) {
    this.owner = owner;
    this.index = copy_fixed_index(stored);
  }

  add(instance: WebElementInstance, element: FixedElement): void {
    element.instance = instance;
    element.width = element.iw;
    // The width is the drawn one, but a height or shift already recorded on the element is kept.
    const { iw: width, ih, il: left, it, iz, height = ih, top_delta = 0 } = element;
    const box = { left, top: it + top_delta, width, height };
    place(element, { position: 'absolute', 'z-index': iz ?? '', ...box });
  }

  set_height(element: FixedElement, height: number, writes = true): void {
    // Done before the early return, so a pending height is dropped even when the new one is equal.
    if (!writes) delete element.unwritten?.height;
    if ((element.height ?? element.ih) === height) return;
    element.height = height;
    if (writes) place(element, { height });
    // Must be set before the push, which reads it as growth: drawn at 40 and now 55 gives 15, and
    // going back to 40 gives 0.
    element.height_delta = height - element.ih;
    push_below(element, this.pushing);
  }

  private get pushing() {
    const { elements } = this.index;
    const growth = ({ height_delta = 0 }: FixedElement) => height_delta;
    return {
      elements,
      growth,
      moved: (element: FixedElement) =>
        place(element, { top: element.it + (element.top_delta ?? 0) }),
      ends: () => {
        const { container_bottoms } = this.index;
        const has_end = container_bottoms.length > 0;
        // Without container bottoms the owner gets undefined, which differs from a movement of 0.
        this.owner.grows(has_end ? lowest_shift(container_bottoms, this.pushing) : undefined);
      },
      settled: ({ pushes_stripe: stripe }: FixedElement) => {
        // Stripe 0 is a valid number, so only null and undefined stop here.
        if (stripe == null) return;
        // The whole stripe is looked at, because its lowest end may belong to another element than
        // the one that settled.
        const ids = Object.keys(elements).filter((id) => elements[id]?.pushes_stripe === stripe);
        this.owner.stretches(stripe, lowest_shift(ids, this.pushing));
      },
    };
  }
}
