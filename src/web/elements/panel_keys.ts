import { is_composing } from '@/u/client/dom';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';

const REACHED = 'a[href], button, input, select, textarea, [tabindex]';

const is_reached = (node: HTMLElement): boolean =>
  node.tabIndex >= 0 && !node.matches(':disabled') && node.getClientRects().length > 0;

/**
 * A panel stands elsewhere in the document than what opened it. While it is open, the Tab key goes from
 * there through the panel and on, Escape closes it, and whoever has chosen something in it by a key finds
 * himself where he was. Gives what begins that, which gives what ends it.
 */
export function reach_by_keys(instance: WebElementInstance): () => () => void {
  let origin: HTMLElement | undefined;
  let has_chosen = false;
  const go_back = () => origin?.focus({ preventScroll: true });

  const hear = (event: KeyboardEvent) => {
    const panel = instance.drawn_node?.[0];
    const at = document.activeElement;
    if (!panel || !origin || is_composing(event)) return;
    const is_inside = panel.contains(at);
    if (!is_inside && at !== origin) return;
    const { key, shiftKey: is_back } = event;
    // A list that is open beside a field closes first.
    if (key === 'Escape' && at?.getAttribute('aria-expanded') !== 'true') {
      // A popup around it stays for who was in the panel.
      if (is_inside) event.stopPropagation();
      go_back();
      instance.do_hide();
    }
    has_chosen = is_inside && (key === 'Enter' || key === ' ');
    if (key !== 'Tab') return;
    const stops = [...panel.querySelectorAll<HTMLElement>(REACHED)].filter(is_reached);
    const first = stops[0];
    if (!is_inside) {
      if (is_back || !first) return;
      event.preventDefault();
      first.focus();
    } else if (at === (is_back ? first : stops.at(-1))) {
      if (is_back) event.preventDefault();
      // From here the browser goes on to what follows.
      go_back();
      if (!is_back) instance.do_hide();
    }
  };

  return () => {
    const { activeElement: at } = document;
    if (at instanceof HTMLElement && !instance.drawn_node?.[0]?.contains(at)) origin = at;
    document.addEventListener('keydown', hear, true);
    return () => {
      document.removeEventListener('keydown', hear, true);
      if (has_chosen && !instance.is_visible(true)) go_back();
      has_chosen = false;
    };
  };
}
