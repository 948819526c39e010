interface Options {
  /** Milliseconds of silence after which it runs. */
  wait: number;
  /** Milliseconds after which it runs although calls go on. */
  max_wait?: number;
  /** The first call of a series runs at once, too. */
  leading?: boolean;
}

interface Debounced<Args extends unknown[]> {
  (...args: Args): void;
  /** Runs now what would run later. */
  flush(): void;
  cancel(): void;
}

/** Runs the function once for a series of calls, with what the last of them gave. */
export function debounce<Args extends unknown[]>(
  fn: (...args: Args) => void,
  { wait, max_wait = Number.POSITIVE_INFINITY, leading = false }: Options,
): Debounced<Args> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let waiting: Args | undefined;
  let began = 0;

  const end = () => {
    clearTimeout(timer);
    timer = undefined;
    const args = waiting;
    waiting = undefined;
    if (args) fn(...args);
  };
  const debounced = (...args: Args) => {
    const now = Date.now();
    const is_first = timer === undefined;
    if (is_first) began = now;
    clearTimeout(timer);
    timer = setTimeout(end, Math.max(0, Math.min(wait, began + max_wait - now)));
    if (is_first && leading) fn(...args);
    else waiting = args;
  };
  return Object.assign(debounced, {
    flush: () => {
      if (timer !== undefined) end();
    },
    cancel: () => {
      waiting = undefined;
      end();
    },
  });
}
