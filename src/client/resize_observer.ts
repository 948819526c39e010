type Report = (entry: ResizeObserverEntry) => void;

const reports = new WeakMap<Element, Report>();
let observer: ResizeObserver | undefined;

const tell = (entries: ResizeObserverEntry[]) => {
  for (const entry of entries) reports.get(entry.target)?.(entry);
};

/** Reports each size that the node has from now on. One observer serves the whole page. */
export function observe(
  node: Element,
  report: Report,
  box: ResizeObserverBoxOptions = 'border-box',
): void {
  if (typeof ResizeObserver === 'undefined') return;
  observer ??= new ResizeObserver(tell);
  reports.set(node, report);
  observer.observe(node, { box });
}

export function unobserve(node: Element): void {
  observer?.unobserve(node);
  reports.delete(node);
}
