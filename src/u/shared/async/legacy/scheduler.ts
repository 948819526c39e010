import { log } from '@/logger';
import { is_edit_mode } from '@/u/shared/run_environment';
import { MakeKeyList, MakeSwitch } from '../k_async_legacy';

export interface Item {
  readonly id: string;
  dont_track_scheduling: boolean;
  run_me(): void;
}

/** By id: an item that waits already keeps its place. */
let waiting = new Map<string, Item>();
let is_pending = false;
let is_running = false;
/** Flushes that followed each other without a pause. */
let requests = 0;
const MOST_IN_A_ROW = 100;

/** On while nothing that is tracked waits to run again. */
export const scheduled_key = MakeSwitch(null, 'autorun.scheduled_key');
scheduled_key.turn_on();
/** What else has to be over before all counts as up to date. */
export const wait_for_updates_keys = MakeKeyList();

let measure = (flush: () => void) => flush();

/** For the performance monitor: has every flush run inside the given function. */
export function measure_flushes(measure_flush: (flush: () => void) => void): void {
  measure = measure_flush;
}

export function schedule(item: Item): void {
  if (!waiting.has(item.id)) waiting.set(item.id, item);
  if (!item.dont_track_scheduling) scheduled_key.turn_off();
  request_flush();
}

function request_flush(): void {
  if (is_pending) return;
  is_pending = true;
  requests++;
  if (!is_running) {
    // Whichever comes first: a page that can't be seen gets no frames.
    globalThis.requestAnimationFrame?.(run_scheduled);
    setTimeout(run_scheduled, 0);
  } else if (requests <= (is_edit_mode() ? 0 : MOST_IN_A_ROW)) queueMicrotask(run_scheduled);
  else {
    setTimeout(run_scheduled, 1);
    requests = 0;
  }
}

export function run_scheduled(): void {
  if (waiting.size) measure(flush);
}

function flush(): void {
  const items = waiting;
  waiting = new Map();
  is_pending = false;
  is_running = true;
  for (const item of items.values()) {
    try {
      item.run_me();
    } catch (failure) {
      log(failure);
    }
  }
  is_running = false;
  if (is_pending) return;
  requests = 0;
  setTimeout(() => {
    if (!is_pending) scheduled_key.turn_on();
  }, 1);
}
