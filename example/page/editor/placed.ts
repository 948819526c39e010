import { getPageTabBar } from '@/core/core_elements/shared/tab_bar_utils';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Root } from '@/lang/elements/Root';
import { elements_of } from './add.ts';

interface Placed {
  element: GenericElement;
  id: string;
  name: string;
  depth: number;
}

/** All that is seen on the page, each element before what it holds. Views share their tab bar. */
export function placed(root: Root | null | undefined): Placed[] {
  if (!root) return [];
  const bar = root.is_mobile() && getPageTabBar(root);
  return [...elements_of(root), ...(bar ? [bar] : [])].flatMap((one) => with_held(one));
}

function with_held(element: GenericElement, depth = 0): Placed[] {
  // The canvas draws only what has come.
  element.get_style_if_exists()?.raw();
  const own = { element, id: element.id() ?? '', name: element.get_name(), depth };
  return [own, ...elements_of(element).flatMap((one) => with_held(one, depth + 1))];
}
