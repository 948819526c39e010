import { get_or_make } from '../../src/u/shared/get_or_make.ts';

/** Those who say that they are one and the same. */
interface Line {
  waiting: Array<{ from: string; go: () => void }>;
  /** When somebody from there had his turn: places as clients' addresses name them. */
  turns: Map<string, number>;
}

const PAUSE = 1000;

/**
 * Passwords of one account are checked one after another, and after a wrong one a second later. Those
 * who wait take turns by the place from which they ask: who guesses keeps nobody else out.
 */
export function guesses() {
  const lines = new Map<string, Line>();
  let turn = 0;

  function next(name: string, line: Line): void {
    const last = ({ from }: Line['waiting'][number]) => line.turns.get(from) ?? 0;
    const [chosen] = line.waiting.toSorted((a, b) => last(a) - last(b));
    if (!chosen) {
      lines.delete(name);
      return;
    }
    line.waiting.splice(line.waiting.indexOf(chosen), 1);
    line.turns.set(chosen.from, ++turn);
    chosen.go();
  }

  /** Runs the check when its turn has come. A result of nothing means a wrong password. */
  return async function guess<T>(
    account: string,
    from: string,
    check: () => Promise<T | undefined>,
  ): Promise<T | undefined> {
    const is_first = !lines.has(account);
    const line = get_or_make(lines, account, () => ({ waiting: [], turns: new Map() }));
    const called = new Promise<void>((go) => line.waiting.push({ from, go }));
    if (is_first) next(account, line);
    await called;
    let right: T | undefined;
    try {
      right = await check();
      return right;
    } finally {
      if (right === undefined) setTimeout(next, PAUSE, account, line);
      else next(account, line);
    }
  };
}
