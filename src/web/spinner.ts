import './spinner.css';
import { appquery } from '@/lang/appquery';
import type { WebElementInstance } from './instance/WebElementInstance';

/** Milliseconds. What takes no longer shows no sign of waiting. */
const DELAY = 700;
const SIZE = 40;
/** Pixels from the top: in a long element it would else stand out of sight. */
const LOWEST = 50;

const waiting = new WeakSet<WebElementInstance>();

/** Tells the user that an element waits for what it is to show, until the given function is called. */
export function spinner(instance: WebElementInstance): () => void {
  const node = instance.drawn_node?.[0];
  if (!node || waiting.has(instance)) return () => {};
  waiting.add(instance);
  const sign = document.createElement('div');
  const timer = setTimeout(() => {
    const { clientWidth, clientHeight } = node;
    sign.className = 'kestro-spinner';
    sign.style.color = appquery.get_public_setting('spinner_color') ?? 'black';
    sign.style.left = `${(clientWidth - SIZE) / 2}px`;
    sign.style.top = `${Math.max(Math.min((clientHeight - SIZE) / 2, LOWEST), 0)}px`;
    node.append(sign);
  }, DELAY);
  return () => {
    clearTimeout(timer);
    sign.remove();
    waiting.delete(instance);
  };
}
