import { info, log } from '@/logger';
import { MakeSwitch } from './k_async_new';
import { ReactiveGlobalState } from './reactive_state_new';

/** What can stand on the effect queue: a computation, or whatever else is brought up to date. */
export interface Effect {
  updateIfNecessary(): void;
  run_immediately?: boolean;
  dont_track_scheduling?: boolean;
  /** The queue on which it stands already. */
  _queue_number?: number;
}

interface Queue {
  /** Run before the others, the latest first. */
  urgent: Effect[];
  effects: Effect[];
}

/** Collects everything that one task of the event loop marks; a timer flushes it in a later one. */
let open: Queue | undefined;
let queue_number = 0;
/** Scheduled while no queue was open: the next flush takes them along. */
let backup: Effect[] = [];

/** On while nothing that is tracked waits to run again. */
export const scheduled_key = MakeSwitch(null, 'autorun.scheduled_key');
scheduled_key.turn_on();

let measure = (flush: () => void) => flush();

/** For the performance monitor: has every flush run inside the given function. */
export function measure_flushes(measure_flush: (flush: () => void) => void): void {
  measure = measure_flush;
}

/** What the function causes to run again runs in one flush, after the current task. */
export function batch<T>(fn: () => T): T {
  open_queue();
  return fn();
}
ReactiveGlobalState.batch = batch;

export function open_queue(): void {
  if (open) return;
  const queue: Queue = { urgent: [], effects: [] };
  open = queue;
  queue_number++;
  setTimeout(() => measure(() => flush(queue)), 0);
}

export function schedule(effect: Effect): void {
  if (!open) {
    info('leaked autoruns being scheduled on backup queue');
    backup.push(effect);
  } else if (effect.run_immediately) open.urgent.push(effect);
  else if (effect._queue_number !== queue_number) {
    effect._queue_number = queue_number;
    open.effects.push(effect);
  }
  if (!effect.dont_track_scheduling) scheduled_key.turn_off();
}

/** Work that the flush causes goes to a queue of its own, or else to the backup. */
function flush(queue: Queue): void {
  open = undefined;
  for (const effect of queue.urgent.reverse()) update(effect);
  for (const effect of queue.effects) update(effect);
  const leaked = backup;
  backup = [];
  for (const effect of leaked) update(effect);

  if (backup.length) open_queue();
  // An open queue turns the key on at its own end.
  queueMicrotask(() => {
    if (!open) scheduled_key.turn_on();
  });
}

function update(effect: Effect): void {
  try {
    effect.updateIfNecessary();
  } catch (failure) {
    log(failure);
  }
}
