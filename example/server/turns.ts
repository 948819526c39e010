/** Work that may take long. It yields wherever somebody else may have his turn. */
export type Work<T> = Generator<void, T>;

/** In milliseconds. */
const TURN = 10;

interface Waiting {
  /** How many turns it has had. */
  count: number;
  go_on(): void;
}
/** Whoever waits longest stands first. */
const waiting: Waiting[] = [];
let is_for_lightest = false;

const lighter = (one: Waiting, other: Waiting): Waiting => (other.count < one.count ? other : one);

/**
 * What is light passes what is heavy, and yet nobody waits without end: every other turn goes to whoever has had the
 * fewest, all others to whoever waits longest. Between two turns the server does whatever else there is.
 */
function give_turn(): void {
  const next = is_for_lightest ? waiting.reduce(lighter) : (waiting[0] as Waiting);
  is_for_lightest = !is_for_lightest;
  waiting.splice(waiting.indexOf(next), 1);
  next.go_on();
  if (waiting.length) setImmediate(give_turn);
}

/** The turns of one request. */
export class Turns {
  private count = 0;
  /** Who comes when others wait for a turn waits for his first one, too. */
  private begun = waiting.length ? 0 : performance.now();

  are_over(): boolean {
    return performance.now() - this.begun > TURN;
  }
  async next(): Promise<void> {
    await new Promise<void>((resolve) => {
      if (!waiting.length) setImmediate(give_turn);
      waiting.push({ count: ++this.count, go_on: resolve });
    });
    this.begun = performance.now();
  }
}

export function at_once<T>(work: Work<T>): T {
  let step = work.next();
  while (!step.done) step = work.next();
  return step.value;
}

/** Whatever else the server has to do goes on meanwhile. */
export async function in_turns<T>(work: Work<T>, turns = new Turns()): Promise<T> {
  let step = work.next();
  while (!step.done) {
    if (turns.are_over()) await turns.next();
    step = work.next();
  }
  return step.value;
}
