import type { AuthorValue } from '@/lang/contracts/values';
import { log } from '@/logger';
import { autorun_once, run_once, run_scheduled, wait_for_updates } from '@/u/shared/async/autorun';
import { ensure_kestro_error } from '@/u/shared/errors';
import type { ListLayout } from '@/web/elements/list_layout';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';

/** Of a list that shows all its items. */
const MOST_ITEMS = 5000;
/** With which a list begins that goes on as somebody scrolls. */
const MOST_AT_FIRST = 100;
/** Seconds that more items may take. */
const TIMEOUT = 30;

/*
 * How much of a list is shown that has no pages stands in its states: "max_index" is the place of the
 * last item, and while "loading_cells" is set more are on their way. It never becomes less.
 */

const max_index = (instance: WebElementInstance): number => instance.state('max_index') ?? 0;

export function show_all(instance: WebElementInstance, layout: ListLayout): void {
  instance.state('max_index', Math.min(layout.list_data()?.length() ?? 0, MOST_ITEMS));
}

/** As much as can be seen, and once more. */
export function begin(instance: WebElementInstance, layout: ListLayout): void {
  autorun_once(() => {
    const guess = Math.min(2 * layout.guess_number_of_cells(instance), MOST_AT_FIRST);
    instance.state('max_index', Math.max(guess, max_index(instance)));
  });
}

/** Shows so many more items, if the list has them. */
export function extend(instance: WebElementInstance, layout: ListLayout, count: number): void {
  const from = max_index(instance);
  const settle = () => instance.state('loading_cells', false);
  instance.state('loading_cells', true);
  run_once(TIMEOUT, (): AuthorValue[] => layout.items(from, count)).callback((error, items) => {
    if (error) log(ensure_kestro_error(error));
    const found = items?.length ?? 0;
    if (!found) {
      if (!error) instance.state('list_end', from);
      settle();
      return;
    }
    // Meanwhile somebody may have asked for more.
    instance.state('max_index', Math.max(from + Math.min(found, count), max_index(instance)));
    // Else the last cell would ask for more before those are there.
    wait_for_updates(settle);
  });
}

/** A list goes on for so many items on paper. */
const MOST_ON_PAPER = 500;
/** Cells, what stands in them, and what they read, each cause the next. */
const ROUNDS = 20;

/** For the printer, which waits for no task but this one: shows what has been loaded. */
export async function show_on_paper(
  instance: WebElementInstance,
  layout: ListLayout,
): Promise<void> {
  if (!instance.is_visible(true)) return;
  const missing = MOST_ON_PAPER - max_index(instance);
  if (missing > 0) extend(instance, layout, missing);
  for (let round = 0; round < ROUNDS; round++) {
    run_scheduled();
    await undefined;
  }
  const next = run_once(TIMEOUT, () => layout.items(max_index(instance) + 1, 1)).inspect();
  const is_whole = next.state === 'fulfilled' && !next.value?.length;
  // Of a table the instance is the row, which stands before those of the list.
  layout.instance.drawn_node?.[0]?.toggleAttribute('data-goes-on', !is_whole);
}

/** Has the list show the item at that place, from 0. */
export function draw_till(
  instance: WebElementInstance,
  layout: ListLayout,
  position: number,
): void {
  const missing = position + 1 - max_index(instance);
  if (missing > 0) extend(instance, layout, missing);
}

/** Whether there may be more. At its end a list rests until an item stands behind that. */
export function can_extend(instance: WebElementInstance, layout: ListLayout): boolean {
  if (instance.state('loading_cells')) return false;
  const end: number | null = instance.state('list_end') ?? null;
  return end === null || layout.items(end, 1).length > 0;
}
