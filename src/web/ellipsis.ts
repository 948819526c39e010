import type { WebElementInstance } from './instance/WebElementInstance';

/** A text whose element may have less room than it needs. */
interface Clipped {
  node: HTMLElement;
  /** The box of the text, which is written into the node at any time. */
  content?: HTMLElement;
  wrap: 'letter' | 'words';
}

const clipped = new WeakMap<WebElementInstance, Clipped>();

/** By their nodes, and by the boxes in them. */
const watched = new WeakMap<Element, Clipped>();
let sizes: ResizeObserver | undefined;

/** Ends a text that has no room with an ellipsis, whatever changes its size or that of its letters. */
export function apply_dotdotdot(instance: WebElementInstance, wrap: 'letter' | 'words'): void {
  const node = instance.drawn_node?.[0];
  if (!node) return;
  remove_dotdotdot(instance);
  node.style.overflow = 'hidden';
  if (instance.thumbnail_mode()) return;
  const text: Clipped = { node, wrap };
  clipped.set(instance, text);
  watch(node, text);
}

function watch(node: HTMLElement, text: Clipped): void {
  sizes ??= new ResizeObserver((changes) => {
    fit_all(new Set(changes.flatMap(({ target }) => watched.get(target) ?? [])));
  });
  watched.set(node, text);
  sizes.observe(node);
}

/**
 * How much room a text gets shows only while all of it is there. All are unclipped before the first is
 * measured: else the browser would lay out the page for each of them.
 */
function fit_all(texts: Set<Clipped>): void {
  for (const text of texts) unclip(text);
  const lines = [...texts].map((text) => [text, lines_in_room(text)] as const);
  for (const [{ content, wrap }, count] of lines) {
    if (!content) continue;
    content.style.wordBreak = wrap === 'letter' ? 'break-all' : '';
    if (count === undefined) continue;
    Object.assign(content.style, {
      display: '-webkit-box',
      webkitBoxOrient: 'vertical',
      webkitLineClamp: `${count}`,
      overflow: 'hidden',
    });
  }
}

function unclip(text: Clipped): void {
  const found = text.node.firstElementChild as HTMLElement | null;
  if (found && found !== text.content) {
    text.content = found;
    // Larger letters change nothing around them.
    watch(found, text);
  }
  text.content?.removeAttribute('style');
}

/** Nothing for a text that has room enough. */
function lines_in_room({ node, content }: Clipped): number | undefined {
  if (!content) return undefined;
  const { lineHeight, fontSize, paddingTop, paddingBottom } = getComputedStyle(node);
  const room = node.clientHeight - Number.parseFloat(paddingTop) - Number.parseFloat(paddingBottom);
  if (content.offsetHeight <= room + 0.5) return undefined;
  // "normal" is what the font asks for.
  const line = Number.parseFloat(lineHeight) || 1.2 * Number.parseFloat(fontSize);
  return Math.max(1, Math.floor((room + 0.5) / line));
}

export function remove_dotdotdot(instance: WebElementInstance): void {
  const text = clipped.get(instance);
  clipped.delete(instance);
  if (text) {
    sizes?.unobserve(text.node);
    if (text.content) sizes?.unobserve(text.content);
    text.content?.removeAttribute('style');
  }
  if (!instance.is_destroyed()) instance.drawn_node?.css('overflow', '');
}
