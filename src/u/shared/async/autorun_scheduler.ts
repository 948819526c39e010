import { info, log } from '@/logger';
import { in_next_task } from '../next_task';
import { MakeSwitch } from './k_async_new';
import { ReactiveGlobalState } from './reactive_state_new';

/** What can stand on the effect queue: a computation, or whatever else is brought up to date. */
export interface Effect {
  updateIfNecessary(): void;
  run_immediately?: boolean;
  dont_track_scheduling?: boolean;
  /** The queue on which it stands already. */
  _queue_number?: number;
  /** Whether nobody sees what comes of it now. */
  may_wait?: (() => boolean) | undefined;
  /** Whether it has to run at all: most that stand on a queue after a draw have done so by then. */
  is_marked?(): boolean;
  /** Whether it does nothing but keep a value for readers, which they bring up to date themselves. */
  serves_readers?(): boolean;
}

/** An open queue collects what one task of the event loop marks, and is flushed in a later one. */
let is_open = false;
let queue_number = 0;
let effects: Effect[] = [];
/** Run before the others, the latest first. */
let urgent: Effect[] = [];
/** The list that the last flush has emptied, for the next queue but one to take. */
let spare: Effect[] | undefined;
/** Scheduled while no queue was open: the next flush takes them along. */
let backup: Effect[] = [];

/** Nobody sees what comes of these: they run once what is seen has been drawn. */
let waiting: Effect[] = [];
/** Milliseconds that a phone takes to draw it. */
export const TIME_TO_DRAW = 30;

/** On while nothing that is tracked and seen waits to run again. */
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
  if (is_open) return;
  is_open = true;
  queue_number++;
  in_next_task(flush_measured);
}

export function schedule(effect: Effect): void {
  if (!is_open) {
    info('leaked autoruns being scheduled on backup queue');
    backup.push(effect);
  } else if (effect.run_immediately) urgent.push(effect);
  else if (effect._queue_number !== queue_number) {
    effect._queue_number = queue_number;
    effects.push(effect);
  }
  if (!effect.dont_track_scheduling) scheduled_key.turn_off();
}

const flush_measured = () => measure(flush);

/** For whoever can't wait for the end of the current task. What this causes is to be run in the same way. */
export function run_scheduled(): void {
  if (is_open) flush_measured();
}

/** Work that the flush causes goes to a queue of its own, or else to the backup. */
function flush(): void {
  const queued = effects;
  const first = urgent;
  is_open = false;
  effects = spare ?? [];
  spare = undefined;
  if (first.length) {
    urgent = [];
    for (const effect of first.reverse()) update(effect);
  }
  if (queued.some(may_wait)) run_what_is_seen(queued);
  else for (const effect of queued) update(effect);
  queued.length = 0;
  spare = queued;
  if (backup.length) {
    const leaked = backup;
    backup = [];
    for (const effect of leaked) update(effect);
  }

  if (backup.length) open_queue();
  // An open queue turns the key on at its own end.
  if (!is_open && !scheduled_key.is_turned()) queueMicrotask(become_idle);
}

function become_idle(): void {
  if (!is_open) scheduled_key.turn_on();
}

const may_wait = (effect: Effect): boolean =>
  !!effect.may_wait && !!effect.is_marked?.() && effect.may_wait();

/** A value that something seen reads is worked out with that. What then is left only the others read. */
function run_what_is_seen(queued: readonly Effect[]): void {
  if (!waiting.length) setTimeout(run_waiting, TIME_TO_DRAW);
  for (const effect of queued) {
    if (may_wait(effect) || effect.serves_readers?.()) waiting.push(effect);
    else update(effect);
  }
}

function run_waiting(): void {
  const effects = waiting;
  waiting = [];
  open_queue();
  measure(() => effects.forEach(update));
}

/** Before something is seen again: all that may wait runs at once, and nothing else. */
export function catch_up(): void {
  const left_behind = [...waiting, ...effects].filter((effect) => effect.may_wait);
  if (left_behind.length) batch(() => left_behind.forEach(update));
}

/**
 * Before the browser or the phone paints: what somebody sees shows at once what has changed, without a
 * frame in between. The rest runs in its turn.
 */
export function show_changes(): void {
  const seen = effects.filter(({ may_wait }) => may_wait && !may_wait());
  if (seen.length) batch(() => seen.forEach(update));
}

function update(effect: Effect): void {
  try {
    effect.updateIfNecessary();
  } catch (failure) {
    log(failure);
  }
}
