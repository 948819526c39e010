import { begin_tasks_with } from '@/u/shared/next_task';

/** What waits for the thread. Touches, and drawing what has changed already, go before what has a low priority. */
interface Queue {
  unstable_LowPriority: number;
  unstable_scheduleCallback(priority: number, run: () => void): unknown;
}

/** Milliseconds: who sees a change later than that feels it. */
const LONGEST_WAIT = 100;

/**
 * A phone's timers wait for the next frame: who taps would wait for it before anything is drawn anew. But while the
 * thread is never free, the queue holds back a low priority for ten seconds, and it forgets all that waits when
 * something fails. So a timer stands behind each task, and does the work where there is
 * no queue.
 */
export function begin_tasks_at_once(): void {
  tell_failures_of_timers();
  begin_tasks_with((run) => {
    const queue: Queue | undefined = Reflect.get(globalThis, 'nativeRuntimeScheduler');
    let has_begun = false;
    const begin = guard(() => {
      if (has_begun) return;
      has_begun = true;
      clearTimeout(late);
      run();
    });
    const late = setTimeout(begin, queue ? LONGEST_WAIT : 0);
    queue?.unstable_scheduleCallback(queue.unstable_LowPriority, begin);
  });
}

type Run = (...given: unknown[]) => void;
type Timer = (run: Run, ...rest: unknown[]) => unknown;

/**
 * The app outlives what a plugin's timer throws. It must not reach the queue, which would forget what React is about
 * to draw, and React would wait for that for ever.
 */
function tell_failures_of_timers(): void {
  for (const name of ['setTimeout', 'setInterval', 'requestAnimationFrame']) {
    const own: Timer = Reflect.get(globalThis, name);
    const set: Timer = (run, ...rest) => own(typeof run === 'function' ? guard(run) : run, ...rest);
    Reflect.set(globalThis, name, set);
  }
}

const guard =
  (run: Run): Run =>
  (...given) => {
    try {
      run(...given);
    } catch (failure) {
      ErrorUtils.getGlobalHandler()(failure, true);
    }
  };
