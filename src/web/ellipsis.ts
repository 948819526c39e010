import type { WebElementInstance } from './instance/WebElementInstance';

/** Ends the text of each element that clips. */
const clipped = new WeakMap<WebElementInstance, () => void>();

/** Ends a text that has no room with an ellipsis, whatever changes its size or that of its letters. */
export function apply_dotdotdot(instance: WebElementInstance, wrap: 'letter' | 'words'): void {
  const node = instance.drawn_node?.[0];
  if (!node) return;
  remove_dotdotdot(instance);
  node.style.overflow = 'hidden';
  if (instance.thumbnail_mode()) return;

  let content: HTMLElement | undefined;
  const fit = () => {
    const found = node.firstElementChild as HTMLElement | null;
    if (!found) return;
    if (found !== content) {
      content = found;
      // Larger letters change nothing around them.
      sizes.observe(content);
    }
    const { lineHeight, fontSize, paddingTop, paddingBottom } = getComputedStyle(node);
    // "normal" is what the font asks for.
    const line = Number.parseFloat(lineHeight) || 1.2 * Number.parseFloat(fontSize);
    const room =
      node.clientHeight - Number.parseFloat(paddingTop) - Number.parseFloat(paddingBottom);
    const lines = Math.max(1, Math.floor((room + 0.5) / line));
    Object.assign(content.style, {
      display: '-webkit-box',
      webkitBoxOrient: 'vertical',
      webkitLineClamp: `${lines}`,
      overflow: 'hidden',
      wordBreak: wrap === 'letter' ? 'break-all' : '',
    });
  };
  const sizes = new ResizeObserver(fit);
  sizes.observe(node);
  clipped.set(instance, () => {
    sizes.disconnect();
    content?.removeAttribute('style');
  });
}

export function remove_dotdotdot(instance: WebElementInstance): void {
  clipped.get(instance)?.();
  clipped.delete(instance);
  if (!instance.is_destroyed()) instance.drawn_node?.css('overflow', '');
}
