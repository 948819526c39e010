/** As browsers' timers do. */
export const begin_tasks_at_once = (): void => {};
