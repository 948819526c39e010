import type { GenericElement } from '@/lang/elements/GenericElement';
import { elements_of } from './add.ts';

interface Placed {
  element: GenericElement;
  id: string;
  name: string;
  depth: number;
}

export const placed = (holder: GenericElement | null | undefined, depth = 0): Placed[] =>
  (holder ? elements_of(holder) : []).flatMap((element) => {
    // The canvas draws only what has come.
    element.get_style_if_exists()?.raw();
    return [
      { element, id: element.id() ?? '', name: element.get_name(), depth },
      ...placed(element, depth + 1),
    ];
  });
