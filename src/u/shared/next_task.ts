type Begin = (run: () => void) => unknown;

let begin: Begin = (run) => setTimeout(run, 0);

/** Runs it in a task of its own, as soon as the present one has ended. */
export const in_next_task = (run: () => void): void => void begin(run);

/** For a platform whose timers come later than that. */
export function begin_tasks_with(platform: Begin): void {
  begin = platform;
}
