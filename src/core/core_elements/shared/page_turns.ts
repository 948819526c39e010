import type { ElementInstance } from '@/core/element_instance';
import { log } from '@/logger';
import { run_once } from '@/u/shared/async/autorun';

/** What a list shows of its items: `start` is the first of them, from 0. */
interface ShownPage {
  start: number;
  /** Items on a page. */
  size: number;
  /** Of the whole list. */
  length: number;
  /** Every page begins at a multiple of the size. Else the last page ends with the last item. */
  is_stable: boolean;
}

type Turn = (page: ShownPage, argument?: number | boolean | null) => number;

/** By the message that asks for it, what the list shows then. */
export const page_turns: Readonly<Record<string, Turn>> = {
  show_next({ start, size, length, is_stable }, wraps) {
    const next = start + size;
    if (is_stable) {
      if (next < length) return next;
      return wraps ? 0 : start;
    }
    if (next === length && wraps) return 0;
    return next + size > length ? Math.max(length - size, 0) : next;
  },
  show_previous({ start, size, length, is_stable }, wraps) {
    if (start || !wraps) return Math.max(start - size, 0);
    return Math.max(is_stable ? Math.floor((length - 1) / size) * size : length - size, 0);
  },
  /** Is told the number of the page, from 1. */
  go_to_page({ size, length, is_stable }, number) {
    const start = (Number(number) > 1 ? Number(number) - 1 : 0) * size;
    return is_stable || start + size <= length ? start : Math.max(length - size, 0);
  },
};

/** Seconds. */
const TIMEOUT = 30;

interface Options {
  page_size(): number;
  is_stable(): boolean;
}

/** Turns the pages of the list when workflows ask for it. */
export function answer_page_turns(
  instance: ElementInstance,
  { page_size, is_stable }: Options,
): void {
  const read = () => {
    const length: number | undefined = instance.state('list_data')?.length?.();
    const start: number = instance.state('show_range') ?? 0;
    return { start, length, size: Math.max(page_size(), 1), is_stable: is_stable() };
  };
  for (const [message, turn] of Object.entries(page_turns)) {
    instance.on_message(message, (argument) => {
      run_once(TIMEOUT, read).callback((error, page) => {
        if (error) log(error);
        else if (page?.length !== undefined) {
          instance.state('show_range', turn(page as ShownPage, argument));
        }
      });
    });
  }
}
