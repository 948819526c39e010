/*
 * Runs the phone's tasks and idle work against a hand-made queue and fake timers, so that each
 * test decides which of the two comes first. The globals are set anew before every test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { in_next_task } from '@/u/shared/next_task';
// The phone's own forms.
import { ask_for_idle_time } from './idle.ts';
import { begin_tasks_at_once } from './tasks.ts';

/** What waits for the thread, as a phone has it: it forgets all of it when something fails. */
let queue: Array<() => void>;
const tell = vi.fn();

beforeEach(() => {
  vi.useFakeTimers();
  queue = [];
  vi.stubGlobal('ErrorUtils', { getGlobalHandler: () => tell });
  vi.stubGlobal('nativeRuntimeScheduler', {
    unstable_LowPriority: 4,
    unstable_scheduleCallback: (_priority: number, run: () => void) => queue.push(run),
  });
  vi.stubGlobal('requestIdleCallback', (run: (time: object) => void) =>
    queue.push(() => run({ timeRemaining: () => 50 })),
  );
  // Comes after the fake timers, since it wraps whichever timers are global at that moment.
  begin_tasks_at_once();
});

test('a task and work for idle time are done once: in their turn, or late when that never comes', () => {
  const done: string[] = [];
  const ask = (name: string) => {
    in_next_task(() => done.push(`${name} task`));
    ask_for_idle_time((time) => done.push(`${name} idle ${time.timeRemaining() > 0}`));
  };
  ask('quick');
  // `splice(0)` empties the queue while handing it over, so the late round starts with nothing
  // left from this one.
  for (const run of queue.splice(0)) run();
  expect(done).toEqual(['quick task', 'quick idle true']);
  ask('late');
  // Here the timers go first and do the work; running the queue afterwards shows that nothing is
  // done twice.
  vi.runAllTimers();
  for (const run of queue) run();
  expect(done.slice(2)).toEqual(['late task', 'late idle true']);
});

test('a phone without that queue does its tasks with timers', () => {
  // The queue is looked up for each task, so removing it now still counts, and the timer waits 0
  // ms instead of 100.
  vi.stubGlobal('nativeRuntimeScheduler', undefined);
  const run = vi.fn();
  in_next_task(run);
  vi.advanceTimersByTime(1);
  expect(run).toHaveBeenCalledOnce();
});

test('what a timer throws is told, and does not reach the queue of the phone', () => {
  const failure = new Error('from a plugin');
  // The failure is passed as an argument after the delay, which also shows that the wrapped timer
  // hands such arguments on.
  setTimeout(
    (given: Error) => {
      throw given;
    },
    1,
    failure,
  );
  expect(() => vi.runAllTimers()).not.toThrow();
  expect(tell).toHaveBeenCalledExactlyOnceWith(failure, true);
});
