import { MINUTE_MS } from '../../../src/constants/time.ts';

export type Guesses = ReturnType<typeof guesses>;

/** Somebody who says that he is the user of an account, or wants a new password kept. */
interface Claim {
  /** None where nothing can be guessed: then only the work itself has to wait for its turn. */
  account?: string;
  /** The address of the client. */
  from: string;
  /** The right password has come from there before. */
  is_known?: boolean;
}

interface Waiting extends Claim {
  go: () => void;
}

/** Each takes a processor and one of the four threads that also read files. */
const AT_ONCE = 2;
const PAUSE = 1000;

/**
 * Passwords are checked two at once, those of one account one after another, and after a wrong one a
 * second later. Those who wait take turns by the place from which they ask: who guesses keeps nobody
 * else out. Places from which an account's right password has come go first, before all others of the
 * account, and at every other turn before those of all accounts.
 */
export function guesses() {
  let waiting: Waiting[] = [];
  const closed = new Set<string>();
  /** When a place had its turn: the oldest first. */
  const turns = new Map<string, number>();
  let was_known = false;
  let running = 0;

  const last_turn = ({ from }: Waiting): number => turns.get(place_of(from)) ?? 0;

  function choose(): Waiting | undefined {
    const open = waiting.filter(({ account = '' }) => !closed.has(account));
    const known = open.filter(({ is_known }) => is_known);
    const owned = new Set(known.map(({ account }) => account));
    const ready = open.filter(({ account, is_known }) => is_known || !owned.has(account));
    const first = was_known || !known.length ? ready : known;
    return first.toSorted((one, other) => last_turn(one) - last_turn(other))[0];
  }

  function note_turn({ from, is_known = false }: Waiting): void {
    const now = performance.now();
    was_known = is_known;
    turns.delete(place_of(from));
    turns.set(place_of(from), now);
    for (const [place, at] of turns) {
      if (now - at < MINUTE_MS) break;
      turns.delete(place);
    }
  }

  function next(): void {
    while (running < AT_ONCE) {
      const chosen = choose();
      if (!chosen) return;
      waiting = waiting.filter((one) => one !== chosen);
      if (chosen.account) closed.add(chosen.account);
      note_turn(chosen);
      running++;
      chosen.go();
    }
  }

  function reopen(account: string): void {
    closed.delete(account);
    next();
  }

  /** Runs the check when its turn has come. A result of nothing means a wrong password. */
  return async function guess<T>(claim: Claim, check: () => Promise<T>): Promise<T> {
    const { account } = claim;
    const called = new Promise<void>((go) => waiting.push({ ...claim, go }));
    next();
    await called;
    let right: T | undefined;
    try {
      right = await check();
      return right;
    } finally {
      running--;
      if (account && right === undefined) setTimeout(reopen, PAUSE, account);
      else closed.delete(account ?? '');
      next();
    }
  };
}

/** Whoever has an address of the newer kind has all that begin with the same 64 bits. */
export function place_of(address: string): string {
  const old_form = /^::ffff:([\d.]+)$/i.exec(address)?.[1];
  if (old_form || !address.includes(':')) return old_form ?? address;
  const [start = '', end = ''] = address.toLowerCase().split('::');
  const groups = start ? start.split(':') : [];
  const behind = end ? end.split(':') : [];
  const gap = Array(Math.max(0, 8 - groups.length - behind.length)).fill('0');
  return [...groups, ...gap, ...behind]
    .slice(0, 4)
    .map((group) => group.replace(/^0+(?=.)/, ''))
    .join(':');
}
