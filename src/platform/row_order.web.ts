/** How long a list must not have changed, in milliseconds: while it is scrolled, it changes all the time. */
const REST = 100;

const waiting = new WeakMap<Element, ReturnType<typeof setTimeout>>();

/**
 * Puts the rows of a list into the order in which they are seen, once the list rests. The list itself
 * only places them by their style, but the Tab key and screen readers go by the document.
 */
export function order_at_rest(list: Element): void {
  clearTimeout(waiting.get(list));
  waiting.set(list, setTimeout(put_in_order, REST, list));
}

/** Begins at the row with the focus, or else in the middle: a row that is moved could lose it. */
function put_in_order(list: Element): void {
  const rows = ([...list.children] as HTMLElement[])
    .map((row) => ({ row, top: row.offsetTop, left: row.offsetLeft }))
    .sort((a, b) => a.top - b.top || a.left - b.left)
    .map(({ row }) => row);
  const focused = rows.findIndex((row) => row.contains(document.activeElement));
  const start = focused < 0 ? rows.length >> 1 : focused;
  for (let at = start + 1; at < rows.length; at++) {
    const [last, row] = [rows[at - 1], rows[at]] as [HTMLElement, HTMLElement];
    if (last.nextElementSibling !== row) move(list, row, last.nextElementSibling);
  }
  for (let at = start - 1; at >= 0; at--) {
    const [row, next] = [rows[at], rows[at + 1]] as [HTMLElement, HTMLElement];
    if (next.previousElementSibling !== row) move(list, row, next);
  }
}

/** Not every browser can move what it shows as it is: the others forget how far it was scrolled. */
function move(list: Element, row: HTMLElement, next: Element | null): void {
  if ('moveBefore' in list) {
    list.moveBefore(row, next);
    return;
  }
  const scrolled = [...row.querySelectorAll('*')]
    .map((part) => ({ part, left: part.scrollLeft, top: part.scrollTop }))
    .filter(({ left, top }) => left || top);
  (list as Element).insertBefore(row, next);
  for (const { part, left, top } of scrolled) part.scrollTo(left, top);
}
