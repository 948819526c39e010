/** Work that may take long. It yields wherever somebody else may have his turn. */
export type Work<T> = Generator<void, T>;

/** In milliseconds. */
const TURN = 10;

export function at_once<T>(work: Work<T>): T {
  let step = work.next();
  while (!step.done) step = work.next();
  return step.value;
}

/** Whatever else the server has to do goes on meanwhile. */
export async function in_turns<T>(work: Work<T>): Promise<T> {
  let begun = performance.now();
  let step = work.next();
  while (!step.done) {
    if (performance.now() - begun > TURN) {
      await new Promise((resolve) => setImmediate(resolve));
      begun = performance.now();
    }
    step = work.next();
  }
  return step.value;
}
