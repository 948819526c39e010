import { begin_tasks_with } from '@/u/shared/next_task';

/** What waits for the thread. Touches, and drawing what has changed already, go before what has a low priority. */
interface Queue {
  unstable_LowPriority: number;
  unstable_scheduleCallback(priority: number, run: () => void): unknown;
}

/** A phone's timers wait for the next frame: who taps would wait for it before anything is drawn anew. */
export const begin_tasks_at_once = (): void =>
  begin_tasks_with((run) => {
    const queue: Queue = Reflect.get(globalThis, 'nativeRuntimeScheduler');
    queue.unstable_scheduleCallback(queue.unstable_LowPriority, run);
  });
