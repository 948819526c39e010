import type { HostInstance } from 'react-native';

type Hear = (width: number, height: number) => void;

/** In a browser a view is gone, and 0 by 0, while another one covers it. */
export const has_size = (view: HostInstance): boolean =>
  (view as unknown as Element).getClientRects().length > 0;

const hearers = new WeakMap<Element, Hear>();
let observer: ResizeObserver | undefined;

function tell({ target }: ResizeObserverEntry): void {
  const { offsetWidth, offsetHeight } = target as HTMLElement;
  hearers.get(target)?.(offsetWidth, offsetHeight);
}

/** In a browser a view's layout handler hears nothing unless it was there at the first draw. */
export function watch_size(view: HostInstance, hear: Hear): () => void {
  observer ??= new ResizeObserver((entries) => entries.forEach(tell));
  const node = view as unknown as Element;
  hearers.set(node, hear);
  observer.observe(node);
  return () => {
    hearers.delete(node);
    observer?.unobserve(node);
  };
}
