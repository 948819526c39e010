let is_in_step = false;
const due: (() => void)[] = [];

/**
 * Whoever waits for a place may edit it as soon as that is ready. So keys turn when all of a step is
 * done: no edit is made in a tree that is only half up to date, and none before the last one is sent.
 */
export function in_one_step(fn: () => void): void {
  if (is_in_step) {
    fn();
    return;
  }
  is_in_step = true;
  try {
    fn();
    for (let next = due.shift(); next; next = due.shift()) next();
  } finally {
    is_in_step = false;
  }
}

export const after_step = (fn: () => void): void => void due.push(fn);
