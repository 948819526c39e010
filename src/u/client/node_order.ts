/**
 * Puts the nodes, which stand beside each other, into that order. As few as can be are moved, and never
 * the one that has the focus. Gives whether any was.
 */
export function put_in_order(nodes: readonly Element[]): boolean {
  if (nodes.every((node, at) => !at || node.previousElementSibling === nodes[at - 1])) return false;
  const parent = nodes[0]?.parentElement;
  if (!parent) return false;
  const places = new Map([...parent.children].map((node, place) => [node, place]));
  const now = nodes.map((node) => places.get(node) ?? -1);
  const focused = nodes.findIndex((node) => node.contains(document.activeElement));
  const resting = new Set(longest_rise(now, focused));
  let next = parent.children[Math.max(...now)]?.nextElementSibling ?? null;
  for (let at = nodes.length - 1; at >= 0; at--) {
    const node = nodes[at] as Element;
    if (!resting.has(at)) move(parent, node, next);
    next = node;
  }
  return true;
}

/**
 * The places in the list of the most numbers of which each is higher than the one before. The number
 * at `fixed` is among them, if there is one.
 */
function longest_rise(numbers: readonly number[], fixed: number): number[] {
  const border = numbers[fixed];
  /** By length: where the rise of that length ends whose end is lowest. */
  const ends: number[] = [];
  const before: (number | undefined)[] = [];
  numbers.forEach((number, at) => {
    if (border !== undefined && at !== fixed && at < fixed !== number < border) return;
    let [low, high] = [0, ends.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((numbers[ends[middle] as number] as number) < number) low = middle + 1;
      else high = middle;
    }
    before[at] = ends[low - 1];
    ends[low] = at;
  });
  const found: number[] = [];
  for (let at = ends.at(-1); at !== undefined; at = before[at]) found.push(at);
  return found;
}

/** Not every browser can move what it shows as it is: the others forget how far it was scrolled. */
function move(parent: Element, node: Element, next: Element | null): void {
  if ('moveBefore' in parent) {
    parent.moveBefore(node, next);
    return;
  }
  const scrolled = [...node.querySelectorAll('*')]
    .map((part) => ({ part, left: part.scrollLeft, top: part.scrollTop }))
    .filter(({ left, top }) => left || top);
  (parent as Element).insertBefore(node, next);
  for (const { part, left, top } of scrolled) part.scrollTo(left, top);
}
