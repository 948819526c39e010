import { Box } from '@/u/shared/async/autorun';

const font_loads = Box(0);
let follows_fonts = false;

/**
 * Reactive: how often fonts have come. Of one that a stylesheet names nobody knows before that has
 * loaded.
 */
export function count_font_loads(): number {
  if (!follows_fonts) {
    document.fonts?.addEventListener('loadingdone', () => void font_loads(font_loads() + 1));
  }
  follows_fonts = true;
  return font_loads();
}
