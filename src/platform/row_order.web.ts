import { put_in_order } from '@/u/client/node_order';

/** How long a list must not have changed, in milliseconds: while it is scrolled, it changes all the time. */
const REST = 100;

const waiting = new WeakMap<Element, ReturnType<typeof setTimeout>>();

/**
 * Puts the rows of a list into the order in which they are seen, once the list rests. The list itself
 * only places them by their style, but the Tab key and screen readers go by the document.
 */
export function order_at_rest(list: Element): void {
  clearTimeout(waiting.get(list));
  waiting.set(list, setTimeout(order_rows, REST, list));
}

function order_rows(list: Element): void {
  const rows = ([...list.children] as HTMLElement[])
    .map((row) => ({ row, top: row.offsetTop, left: row.offsetLeft }))
    .sort((a, b) => a.top - b.top || a.left - b.left);
  put_in_order(rows.map(({ row }) => row));
}
