import { begin_tasks_with } from '@/u/shared/next_task';

/** What waits for the thread, drawing among it. Touches go before what is put here as normal. */
interface Queue {
  unstable_NormalPriority: number;
  unstable_scheduleCallback(priority: number, run: () => void): unknown;
}

/** A phone's timers wait for the next frame: who taps would wait for it before anything is drawn anew. */
export const begin_tasks_at_once = (): void =>
  begin_tasks_with((run) => {
    const queue: Queue = Reflect.get(globalThis, 'nativeRuntimeScheduler');
    queue.unstable_scheduleCallback(queue.unstable_NormalPriority, run);
  });
